/**
 * How often a song's stream is looked up again. A song that can't be started gets one more try. One that was
 * playing when its stream died gets several over a minute, since the network often comes back.
 */

import { state } from '../../shell/state';
import { isLoadHeard, restartLoadWatch } from './loading';
import { currentPosition } from './place';

/** Before each try. */
const WAITS_MS = [0, 2000, 4000, 8000, 15_000, 30_000];
/** Having played on for so long, a song is as good as new. */
const STRETCH_S = 10;

let tries = { token: -1, position: 0, count: 0 };
let waiting: { token: number; timer: number; run: () => void } | null = null;

/** Answers whether there is another try; it may have to wait for its time, or for the network. */
export function planRetry(run: () => void): boolean {
  const token = state.loadToken;
  if (waiting?.token === token) return true;
  const position = currentPosition();
  if (tries.token !== token || position >= tries.position + STRETCH_S) tries = { token, position, count: 0 };
  const isHeard = isLoadHeard();
  if (!isHeard && (tries.count > 0 || !navigator.onLine)) return false;
  const delay = WAITS_MS[tries.count++];
  if (delay === undefined) return false;

  const tryNow = () => {
    if (waiting?.token === token) waiting = null;
    // A pause or another song has ended the loading.
    if (token !== state.loadToken || !state.trackLoading) return;
    if (!navigator.onLine && planRetry(run)) return;
    if (isHeard) restartLoadWatch();
    run();
  };
  clearTimeout(waiting?.timer);
  waiting = { token, timer: window.setTimeout(tryNow, delay), run: tryNow };
  return true;
}

export function setUpRetries(): void {
  window.addEventListener('online', () => {
    clearTimeout(waiting?.timer);
    waiting?.run();
  });
}
