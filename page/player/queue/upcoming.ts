/** Which songs follow the current one. */

import type { QueuedTrack } from '../../shell/records';
import { state } from '../../shell/state';
import { taste } from '../taste';
import { isRoundOver, planShuffleNext } from './shuffle';

/** The next songs in queue order, blocked ones left out. */
function followingTracks(count: number): QueuedTrack[] {
  const following: QueuedTrack[] = [];
  for (let i = state.queueIndex + 1; i < state.queue.length && following.length < count; i++) {
    const entry = state.queue[i];
    if (entry && !taste.isBlocked(entry)) following.push(entry);
  }
  return following;
}

/** What will play next, `count` songs ahead; shuffle plans only one. */
export function upcomingTracks(count: number): QueuedTrack[] {
  if (!state.isShuffle) return followingTracks(count);
  const planned = planShuffleNext();
  return planned ? [planned] : [];
}

/** False too where My Wave has yet to choose the next song. */
export function isNextKnown(): boolean {
  return !queueFinished() && (!state.myWaveActive || state.isShuffle || followingTracks(1).length > 0);
}

/** The queue plays once, and nothing that may be played follows the current song. */
export function queueFinished(): boolean {
  if (state.repeatMode !== 'off' || state.myWaveActive || !state.queue.length) return false;
  return state.isShuffle ? isRoundOver() : followingTracks(1).length === 0;
}
