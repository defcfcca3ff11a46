/** A window that nobody sees costs nothing but its music. */

import { getAdv } from '../../shell/base';
import { el } from '../../shell/elements';
import { state } from '../../shell/state';
import { updateLyricsPadding, updateSyncedLyricsHighlight } from '../neighbours';
import { stopRenderLoop, wakeRenderLoop } from './render-loop';

const TRIM_AFTER_MS = 10_000;
/** The lyrics' places are known only once the window has been laid out again. */
const LYRICS_AGAIN_MS = [80, 220];

let trimTimer = 0;

/** Told twice for one change: by the page itself and by the host, whose tray the page doesn't know. */
function handleVisibilityChange(isVisible: boolean): void {
  if (isVisible === state.isWindowVisible) return;
  state.isWindowVisible = isVisible;
  for (const name of ['app-paused', 'hidden-window']) document.body.classList.toggle(name, !isVisible);
  clearTimeout(trimTimer);
  if (isVisible) {
    wakeRenderLoop();
    resyncLyrics();
  } else {
    stopRenderLoop();
    if (getAdv('trim_bg')) trimTimer = window.setTimeout(() => window.hostAPI?.trimMemory(), TRIM_AFTER_MS);
  }
}

function resyncLyrics(): void {
  updateLyricsPadding();
  const highlight = () => {
    state.forceSnapLyrics = true;
    state.forceLyricsScroll = true;
    state.lastActiveLyricIdx = -1;
    updateSyncedLyricsHighlight(el.nativeAudio.currentTime);
  };
  highlight();
  requestAnimationFrame(highlight);
  for (const ms of LYRICS_AGAIN_MS) setTimeout(highlight, ms);
}

export function setUpVisibility(): void {
  document.addEventListener('visibilitychange', () => handleVisibilityChange(!document.hidden));
  window.hostAPI?.onWindowVisibility(handleVisibilityChange);
}
