/** The art dialog's "Find covers", and the grid to pick one from. */

import type { Track } from '../../../shared/track';
import { getTrackThumbUrl } from '../../shell/covers/covers';
import { originalAddress } from '../../shell/covers/proxied-picture';
import { byId } from '../../shell/elements';
import { make } from '../../shell/widgets/make';
import { picture } from '../../shell/widgets/picture';
import { I18N, type OwnText } from '../../shell/words';
import { type CoverCandidate, coverCandidatesFor } from './cover-candidates';

/** YouTube answers a size that it doesn't have with a grey frame of this width. */
const MISSING_FRAME_PX = 120;
const LARGE_FRAME = /ytimg\.com\/.*\/(?:maxres|sd)default\./;

/** Only the newest search may show what it found. */
let run = 0;

export function resetCoverPicker(): void {
  run++;
  grid()?.replaceChildren();
  grid()?.classList.add('hidden');
  showStatus('Pick one from YouTube and Apple Music');
  setBusy(false);
}

export async function findCovers(track: Track, use: (address: string) => void): Promise<void> {
  const mine = ++run;
  setBusy(true);
  showStatus('Looking for covers…');
  const candidates = await coverCandidatesFor(track);
  if (mine !== run) return;
  setBusy(false);
  grid()?.replaceChildren(...candidates.map((candidate) => choiceOf(candidate, use)));
  markCoverInUse(track);
  showFound();
}

export function markCoverInUse(track: Track): void {
  const cover = originalAddress(getTrackThumbUrl(track));
  for (const choice of grid()?.querySelectorAll('button') ?? []) {
    const isInUse = choice.value === cover;
    choice.classList.toggle('selected', isInUse);
    choice.ariaPressed = String(isInUse);
  }
}

function choiceOf({ address, source }: CoverCandidate, use: (address: string) => void): HTMLElement {
  const image = picture(address, 'hide');
  const choice = make('button', 'track-art-choice', image, make('span', 'track-art-choice-src', source));
  Object.assign(choice, { value: address, title: source });
  choice.toggleAttribute('data-no-i18n', true);
  choice.addEventListener('click', () => use(address));
  const drop = () => {
    if (!choice.isConnected) return;
    choice.remove();
    showFound();
  };
  image.addEventListener('error', drop);
  image.addEventListener('load', () => {
    if (image.naturalWidth <= MISSING_FRAME_PX && LARGE_FRAME.test(address)) drop();
  });
  return choice;
}

function showFound(): void {
  const hasCovers = Boolean(grid()?.childElementCount);
  grid()?.classList.toggle('hidden', !hasCovers);
  showStatus(hasCovers ? 'Tap a cover to use it for this song' : 'No covers found');
}

function showStatus(text: OwnText): void {
  I18N.text(byId('track-art-picker-status'), text);
}

function setBusy(isBusy: boolean): void {
  byId('btn-find-track-cover')?.toggleAttribute('disabled', isBusy);
}

function grid(): HTMLElement | null {
  return byId('track-art-picker-grid');
}
