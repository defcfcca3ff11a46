/** The home's large sleeves: My Wave, then the Daily Mixes as they come. */

import { withoutTopic } from '../../../shared/names';
import { cardThumb } from '../../shell/covers/cover-sizes';
import { getTrackThumbUrl } from '../../shell/covers/covers';
import { byId } from '../../shell/elements';
import { emit } from '../../shell/events';
import { icon } from '../../shell/icons';
import { state } from '../../shell/state';
import { get } from '../../shell/storage/settings';
import { showToast } from '../../shell/toasts';
import { picture } from '../../shell/widgets/picture';
import { Tm, translateIfKnown } from '../../shell/words';
import {
  type DailyMix,
  generateDailyMixes,
  mixesUnderWay,
  planDailyMixes,
  readDailyMixes,
} from '../wave/daily-mixes';
import { wave } from '../wave/wave-list';
import { playWave } from '../wave/wave-queue';
import { homeCard, largeCover, waitingCard } from './home-card';
import { isSpotifyHome } from './layout';
import { fillRow, markWhile, type Place } from './places';
import { bindHorizontalWheel } from './sideways-rows';

/** The home's own My Wave request goes first. */
const MIXES_AFTER_MS = 3000;

/** How many mixes the run that is about to start will try; null where none is. */
let pendingMixes: number | null = null;

export function renderMadeForYou(): void {
  const row = byId('row-made-for-you');
  if (!row) return;
  fillRow(row, wantsMixes() ? places() : []);
  bindHorizontalWheel(row);
}

function wantsMixes(): boolean {
  return get('myWave') && isSpotifyHome();
}

function places(): Place[] {
  const today = readDailyMixes();
  if (!today) scheduleMixes();
  const mixes = today ?? [];
  const coming = mixesUnderWay() ?? (today ? 0 : (pendingMixes ?? 0));
  if (wave.hasFailed && !mixes.length && !coming) return [];
  return [
    wavePlace(),
    ...mixes.map((mix): Place => [`${mix.id} ${mix.tracks.map(({ id }) => id)}`, () => mixCard(mix)]),
    ...Array.from({ length: coming }, (_, index): Place => {
      const number = mixes.length + index + 1;
      return [`waiting ${number}`, () => waitingCard(Tm('Daily Mix {0}', [number]))];
    }),
  ];
}

function scheduleMixes(): void {
  if (pendingMixes !== null || mixesUnderWay() !== null) return;
  pendingMixes = planDailyMixes().plans.length;
  setTimeout(() => {
    pendingMixes = null;
    const isSeen = !document.hidden && state.isWindowVisible;
    if (isSeen && wantsMixes() && !readDailyMixes()) void generateDailyMixes();
  }, MIXES_AFTER_MS);
}

function wavePlace(): Place {
  const [first] = wave.tracks;
  if (!first) return wave.hasFailed ? ['no wave', retryCard] : ['waiting', () => waitingCard(Tm('My Wave'))];
  const { isHotPicks } = state;
  const hotPicksTitle = translateIfKnown(state.hotPicksTitle);
  const card = () =>
    homeCard({
      cover: largeCover(first),
      title: isHotPicks ? hotPicksTitle : Tm('My Wave'),
      sub: Tm(isHotPicks ? 'Popular right now' : 'Based on your taste'),
      onClick: () => void playWave(),
    });
  return [`wave ${hotPicksTitle} ${first.id}`, () => markWhile(card(), () => state.myWaveActive)];
}

function retryCard(): HTMLElement {
  const card = homeCard({
    cover: icon('refresh'),
    title: Tm('My Wave'),
    sub: Tm("Couldn't load recommendations"),
    onClick: () => byId('btn-refresh-vibe')?.click(),
  });
  card.classList.add('is-failed');
  return card;
}

function mixCard(mix: DailyMix): HTMLElement {
  const { id, title, artists, tracks } = mix;
  const covers = mixCovers(mix);
  const gridCovers = covers.length === 4 ? covers : [];
  const names = artists.map(withoutTopic).join(', ');
  return homeCard({
    cover: covers[0] && !gridCovers.length ? picture(covers[0]) : null,
    gridCovers: gridCovers.map((cover) => picture(cardThumb(cover))),
    title,
    sub: names,
    onClick: () =>
      emit('plovik:open-album', {
        id,
        title,
        type: 'Daily Mix',
        artist: names || 'Daily Mix',
        mixArtists: artists,
        trackCount: tracks.length,
        tracks: [...tracks],
        gridCovers,
        cover: covers[0] ?? '',
      }),
  });
}

function mixCovers({ tracks }: DailyMix): string[] {
  return [...new Set(tracks.map(getTrackThumbUrl).filter(Boolean))].slice(0, 4);
}

export function setUpNewMixes(): void {
  byId('btn-new-mixes')?.addEventListener('click', () => {
    if (planDailyMixes().plans.length) void generateDailyMixes();
    else showToast(Tm('Play songs by a few more artists to get Daily Mixes'));
  });
}
