/** The home's first rows: what the listener likes and heard last, to go on from. */

import { normalizeSearch } from '../../../shared/songs/search-text';
import { getTrackCanonicalId, isSameTrack } from '../../../shared/songs/track-id';
import type { Track } from '../../../shared/track';
import { playTrack } from '../../player/start';
import { songCover } from '../../shell/covers/cover-fallbacks';
import { byId } from '../../shell/elements';
import { on } from '../../shell/events';
import { icon } from '../../shell/icons';
import { switchView, whenShown } from '../../shell/layout/views';
import { state } from '../../shell/state';
import { make } from '../../shell/widgets/make';
import { showName } from '../../shell/widgets/show-name';
import { I18N } from '../../shell/words';
import { isShowingResults } from '../search/search';
import { beat } from '../songs/track-row';
import { homeCard } from './home-card';
import { bindHorizontalWheel } from './sideways-rows';

const SLEEVES = 8;
const TILES = 5;

/** The songs on show, by their tiles and sleeves. */
const shown = new Map<HTMLElement, Track>();

export function renderHome(): void {
  if (isShowingResults()) return;
  const songs = songsToGoOnFrom(SLEEVES + TILES);
  shown.clear();
  byId('section-quick-access')?.replaceChildren(
    ...(state.favorites.length ? [likedTile()] : []),
    ...songs.slice(SLEEVES).map((track) => songTile(track, songs)),
  );

  const shelf = byId('section-made-for-you');
  const row = byId('row-made-for-you');
  I18N.text(shelf?.querySelector('h2'), 'Jump back in');
  byId('btn-new-mixes')?.classList.add('hidden');
  row?.replaceChildren(...songs.slice(0, SLEEVES).map((track) => sleeve(track, songs)));
  if (row) bindHorizontalWheel(row);
  markPlaying();
}

/** The last songs heard, each once whatever source it came from; new favourites where there are few. */
function songsToGoOnFrom(count: number): Track[] {
  const songs = new Map<string, Track>();
  for (const track of [...state.history, ...state.favorites.slice(0, count)]) {
    const { title, artist } = track;
    const key = title ? `${normalizeSearch(artist)}::${normalizeSearch(title)}` : getTrackCanonicalId(track);
    if (!songs.has(key)) songs.set(key, track);
    if (songs.size === count) break;
  }
  return [...songs.values()];
}

function sleeve(track: Track, songs: readonly Track[]): HTMLElement {
  const { title, artist: sub } = track;
  // As large as it comes: these sleeves are the page.
  const cover = songCover(track, '', (full) => full);
  const card = homeCard({ cover, title, sub, onClick: () => play(track, songs) });
  shown.set(card, track);
  return card;
}

function songTile(track: Track, songs: readonly Track[]): HTMLElement {
  const [title, artist] = [make('span', 'quick-title'), make('span', 'quick-sub')];
  showName(title, track.title, 'Untitled');
  showName(artist, track.artist);
  const tile = quickTile(make('span', 'quick-art', songCover(track)), title, artist);
  tile.addEventListener('click', () => play(track, songs));
  shown.set(tile, track);
  return tile;
}

function likedTile(): HTMLElement {
  const { length } = state.favorites;
  const [title, count] = [make('span', 'quick-title'), make('span', 'quick-sub')];
  I18N.text(title, 'Liked songs');
  I18N.text(count, length === 1 ? '{0} song' : '{0} songs', [length]);
  const tile = quickTile(make('span', 'quick-art quick-liked', icon('heart-on')), title, count);
  tile.addEventListener('click', () => switchView('favorites'));
  return tile;
}

function quickTile(art: HTMLElement, title: HTMLElement, sub: HTMLElement): HTMLElement {
  return make('button', 'quick-tile', art, make('span', 'quick-text', title, sub));
}

function play(track: Track, songs: readonly Track[]): void {
  state.myWaveActive = false;
  void playTrack(track, songs, songs.indexOf(track));
}

function markPlaying(): void {
  for (const [place, track] of shown) {
    const isPlaying = isSameTrack(track, state.currentTrack);
    place.classList.toggle('playing', isPlaying);
    place.querySelector('.beat')?.remove();
    if (isPlaying) place.querySelector('.quick-sub, .sp-card-sub')?.prepend(beat());
  }
}

export function setUpHome(): void {
  whenShown('discover', renderHome);
  on('plovik:track', markPlaying);
  renderHome();
}
