/** Playing or not, as the whole page and everybody outside it see it. */

import { el } from '../shell/elements';
import { state } from '../shell/state';
import { tellOutside } from './outward';

export function markPlaying(): void {
  state.isPlaying = true;
  document.body.classList.add('is-playing');
  if (state.vfx.vinylSpin) el.coverContainer?.classList.add('spinning');
  tellOutside();
}

export function markPaused(): void {
  state.isPlaying = false;
  document.body.classList.remove('is-playing');
  el.coverContainer?.classList.remove('spinning');
  tellOutside();
}
