/** Where a started song stands in the play queue, and which ones follow it. */

import { isSameTrack } from '../../../shared/songs/track-id';
import type { QueuedTrack } from '../../shell/records';
import { state } from '../../shell/state';
import { taste } from '../taste';
import { planShuffleNext, shuffleBag } from './shuffle';

/** A list becomes the queue; without one the song is found in the queue, or added to it. */
export function placeInQueue(
  track: QueuedTrack,
  list: readonly QueuedTrack[] | null,
  startIndex: number,
): void {
  if (list) {
    state.queue = [...list];
    shuffleBag.next = [];
  }
  // The same song can stand in a queue twice: the copy that was asked for keeps its place.
  const asked = list ? startIndex : state.queueIndex;
  let index = isSameTrack(state.queue[asked], track)
    ? asked
    : state.queue.findIndex((entry) => isSameTrack(entry, track));
  if (index < 0) {
    index = list ? 0 : state.queue.length;
    state.queue.splice(index, 0, track);
  }
  state.queueIndex = index;
  state.queueHistory = [index];
}

/** Neither Next nor Previous will come to these again. One that plays goes on, and its successor follows it. */
export function dropFromQueue(isGone: (entry: QueuedTrack) => boolean): void {
  const { queue, queueIndex } = state;
  const stays = (entry: QueuedTrack) => !isGone(entry);
  state.queue = queue.filter(stays);
  state.queueIndex = queue.slice(0, queueIndex + 1).filter(stays).length - 1;
  state.playHistory = state.playHistory.filter(stays);
  if (shuffleBag.queue === queue) shuffleBag.queue = state.queue;
}

/** The next songs in queue order, blocked ones left out. */
export function followingTracks(count: number): QueuedTrack[] {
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

/** Where "Add to queue" puts a song: before the first one that the player added by itself. */
export function ownQueueEnd(queue: readonly QueuedTrack[], index: number): number {
  if (queue[index]?._auto) return queue.length;
  const firstAuto = queue.findIndex((track, at) => at > index && track._auto);
  return firstAuto === -1 ? queue.length : firstAuto;
}
