/** Whether a song was asked for and does not sound yet, and the watch that ends the waiting. */

import { el } from '../shell/elements';
import { emit } from '../shell/events';
import { state } from '../shell/state';
import { Tm } from '../shell/words';
import { giveUp, retryFresh } from './recovery';

const LOAD_WATCH_MS = 15_000;

let watch = 0;
let watchedToken = -1;
let playedToken = -1;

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
export function markLoadPlayed(): void {
  playedToken = state.loadToken;
}

/** The current song lost its sound and needs it again. */
export function loadAgain(): void {
  playedToken = -1;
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
    if (token !== state.loadToken || !state.trackLoading || token === playedToken) return;
    console.warn('Track playback: still loading after 15 s');
    // A fresh lookup arms the watch again, for one more time.
    if (!retryFresh(token, state.currentTrack)) {
      giveUp(token, Tm('Could not play this song. Try again or skip.'));
    }
  }, LOAD_WATCH_MS);
}

function stopWatch(): void {
  clearTimeout(watch);
  watch = 0;
}
