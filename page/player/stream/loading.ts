/** Whether a song was asked for and does not sound yet, and the watch that ends the waiting. */

import { el } from '../../shell/elements';
import { emit } from '../../shell/events';
import { state } from '../../shell/state';
import { Tm } from '../../shell/words';
import { giveUp, retryFresh } from './recovery';

const LOAD_WATCH_MS = 15_000;

let watch = 0;
let watchedToken = -1;
/** The load that has sounded, and whether its sound was lost again since. */
let heardToken = -1;
let isSoundLost = false;

/** The only writer of `trackLoading`. */
export function setTrackLoading(on: boolean): void {
  el.trackLoadingOverlay?.classList.toggle('hidden', !on);
  if (on) watchLoading();
  else stopWatch();
  if (state.trackLoading === on) return;
  state.trackLoading = on;
  emit('plovik:loading');
}

/** From here on this load can stall, but no longer fail to start. */
export function markLoadHeard(): void {
  heardToken = state.loadToken;
  isSoundLost = false;
}

export function isLoadHeard(): boolean {
  return heardToken === state.loadToken;
}

/** The current song has no sound, or no more, and needs it again. */
export function loadAgain(): void {
  isSoundLost = true;
  setTrackLoading(true);
}

/** A load that is watched already keeps its time. */
function watchLoading(): void {
  const token = state.loadToken;
  if (watch && watchedToken === token) return;
  stopWatch();
  watchedToken = token;
  watch = window.setTimeout(() => {
    watch = 0;
    // A playing song can be "loading" too, while My Wave chooses what follows it.
    if (token !== state.loadToken || !state.trackLoading || (isLoadHeard() && !isSoundLost)) return;
    console.warn('Track playback: still loading after 15 s');
    // A fresh lookup arms the watch again, for one more time.
    if (!retryFresh(token, state.currentTrack)) {
      giveUp(token, Tm('Could not play this song. Try again or skip.'));
    }
  }, LOAD_WATCH_MS);
}

/** For a load that has waited for its network: the time for this try begins now. */
export function restartLoadWatch(): void {
  stopWatch();
  watchLoading();
}

function stopWatch(): void {
  clearTimeout(watch);
  watch = 0;
}
