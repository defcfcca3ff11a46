/** While nobody touches anything, the pointer and the view's own buttons leave. */

import { el } from '../../shell/elements';
import { state } from '../../shell/state';

const IDLE_MS = 3000;

let tvIdleTimer = 0;
/** The open settings panel needs both. */
let isHeld = false;

export function resetTvIdleTimer(): void {
  stopTvIdleTimer();
  if (!state.isTvKaraokeOpen || isHeld) return;
  tvIdleTimer = window.setTimeout(() => el.tvKaraoke?.classList.add('tv-idle'), IDLE_MS);
}

export function holdTvIdleTimer(isOn: boolean): void {
  isHeld = isOn;
  resetTvIdleTimer();
}

function stopTvIdleTimer(): void {
  clearTimeout(tvIdleTimer);
  el.tvKaraoke?.classList.remove('tv-idle');
}
