/** While nobody touches anything, the pointer and the view's own buttons leave. */

import { el } from '../../shell/elements';
import { state } from '../../shell/state';
import { isTvkPanelOpen } from './panel';

const IDLE_MS = 3000;

let tvIdleTimer = 0;

export function resetTvIdleTimer(): void {
  stopTvIdleTimer();
  if (!state.isTvKaraokeOpen) return;
  tvIdleTimer = window.setTimeout(() => {
    if (!isTvkPanelOpen()) el.tvKaraoke?.classList.add('tv-idle');
  }, IDLE_MS);
}

export function stopTvIdleTimer(): void {
  clearTimeout(tvIdleTimer);
  el.tvKaraoke?.classList.remove('tv-idle');
}
