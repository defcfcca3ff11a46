/** Next and Previous. */

import { state } from '../../shell/state';
import { updatePlayPauseButton } from '../controls/play-button';
import { currentLoad } from '../load';
import { playAgain, playEntry } from '../start';
import { setTrackLoading } from '../stream/loading';
import { currentPosition, seekTo } from '../stream/place';
import { taste } from '../taste';
import { queueRun, takeLastHeard } from './queue';
import { pickShuffleIndex } from './shuffle';
import { learnFromSkip } from './wave-skip';

/** Later than this into a song, Previous goes back to its beginning. */
const RESTART_AFTER_S = 3;
/** A run that grows gets more songs when this many are left. */
const RESERVE = 3;

export function playNext(): void {
  moveOn('next');
}

/** The queue moves on by itself: nobody skipped the song. */
export function playNextNaturally(): void {
  moveOn('end');
}

function moveOn(by: 'next' | 'end'): void {
  const { queue, queueIndex } = state;
  if (!queue.length) return;
  // Already now: what My Wave adds may depend on it.
  if (by === 'next') learnFromSkip();
  const { more } = queueRun();
  if (state.isShuffle) {
    void playEntry(pickShuffleIndex(), by);
    return;
  }
  let next = firstUnblocked(queueIndex + 1, queue.length);
  if (next >= queue.length) {
    if (more) {
      void playWhatComes(more, by);
      return;
    }
    // Where every other song is blocked, the current one plays again.
    next = firstUnblocked(0, Math.max(0, queueIndex));
  }
  void playEntry(next, by);
  if (next >= queue.length - RESERVE) void more?.();
}

function firstUnblocked(from: number, limit: number): number {
  let index = from;
  while (index < limit) {
    const entry = state.queue[index];
    if (entry && !taste.isBlocked(entry)) break;
    index++;
  }
  return index;
}

/** The run has played out: it is asked for more, and Next waits for the answer. */
async function playWhatComes(more: () => Promise<boolean>, by: 'next' | 'end'): Promise<void> {
  const load = currentLoad();
  setTrackLoading(true);
  updatePlayPauseButton(state.isPlaying, true);
  const hasMore = await more().catch(() => false);
  // The loading also ends when the last song begins to sound; only a pause takes Next back.
  if (load.signal.aborted || (!state.trackLoading && state.pausedByUser)) return;
  if (hasMore && state.queueIndex + 1 < state.queue.length) {
    moveOn(by);
    return;
  }
  setTrackLoading(false);
  updatePlayPauseButton();
}

export function playPrev(): void {
  if (currentPosition() > RESTART_AFTER_S) {
    seekTo(0);
    return;
  }
  const heard = takeLastHeard();
  const { queue, queueIndex } = state;
  if (heard) void playAgain(heard);
  else void playEntry(queueIndex > 0 ? queueIndex - 1 : queue.length - 1, 'previous');
}
