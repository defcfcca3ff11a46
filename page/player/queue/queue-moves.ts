/** Next, Previous, and what follows a song that ended. */

import { el } from '../../shell/elements';
import { state } from '../../shell/state';
import { updatePlayPauseButton } from '../controls/play-button';
import { endSleepTimer } from '../controls/sleep-timer';
import { cancelEndFade, crossfade } from '../sound/crossfade';
import { audioEngine } from '../sound/engine';
import { playEntry } from '../start';
import { setTrackLoading } from '../stream/loading';
import { currentPosition, seekTo } from '../stream/place';
import { taste } from '../taste';
import { markQueueEnded, playSmooth } from '../transport';
import { followingTracks } from './queue';
import { saveQueueState } from './queue-store';
import { isRoundOver, pickShuffleIndex, shuffleBag } from './shuffle';
import { learnFromSkip } from './wave-skip';

/** Later than this into a song, Previous goes back to its beginning. */
const RESTART_AFTER_S = 3;
/** My Wave gets more songs when this many are left. */
const WAVE_RESERVE = 3;

export function playNext(): void {
  if (!state.queue.length) return;
  // Already now: what My Wave adds may depend on it.
  learnFromSkip();
  if (state.isShuffle) {
    playIndex(pickShuffleIndex());
    return;
  }
  let next = firstUnblocked(state.queueIndex + 1, state.queue.length);
  if (next >= state.queue.length) {
    if (state.myWaveActive) {
      void playNextOfWave();
      return;
    }
    // Where every other song is blocked, the current one plays again.
    next = firstUnblocked(0, Math.max(0, state.queueIndex));
  }
  const entry = state.queue[next];
  shuffleBag.next = shuffleBag.next.filter((wanted) => wanted !== entry);
  playIndex(next);
  if (state.myWaveActive && next >= state.queue.length - WAVE_RESERVE) void taste.extendMyWaveQueue();
}

function playIndex(index: number): void {
  const entry = state.queue[index];
  if (!entry) return;
  state.queueIndex = index;
  void playEntry(entry, 'next');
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

/** My Wave has played out: it is asked for more, and Next waits for the answer. */
async function playNextOfWave(): Promise<void> {
  const token = state.loadToken;
  setTrackLoading(true);
  updatePlayPauseButton(state.isPlaying, true);
  const hasMore = await taste.extendMyWaveQueue().catch(() => false);
  // The loading also ends when the last song begins to sound; only a pause takes Next back.
  if (token !== state.loadToken || (!state.trackLoading && state.pausedByUser)) return;
  if (hasMore && state.queueIndex + 1 < state.queue.length) {
    playNext();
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
  const heard = state.playHistory.pop();
  if (heard) {
    // A song can stand in the queue twice: back to the very entry that was heard.
    const place = state.queue.indexOf(heard);
    if (place >= 0) state.queueIndex = place;
    void playEntry(heard, 'previous');
    return;
  }
  const index = state.queueIndex > 0 ? state.queueIndex - 1 : state.queue.length - 1;
  const entry = state.queue[index];
  if (!entry) return;
  state.queueIndex = index;
  void playEntry(entry, 'previous');
}

/** The queue plays once, and nothing that may be played follows the current song. */
export function queueFinished(): boolean {
  if (state.repeatMode !== 'off' || state.myWaveActive || !state.queue.length) return false;
  return state.isShuffle ? isRoundOver() : followingTracks(1).length === 0;
}

/** The queue moves on by itself: nobody skipped the song. */
export function playNextNaturally(): void {
  state._isNaturalEnding = true;
  try {
    playNext();
  } finally {
    state._isNaturalEnding = false;
  }
}

/** For the element's "ended". */
export function trackEnded(): void {
  updatePlayPauseButton(false);
  if (endSleepTimer()) {
    cancelEndFade();
    return;
  }
  audioEngine.suspendAudioContextDebounced();
  audioEngine.setAnalyserEnabled(false);
  const finished = queueFinished();
  const hasFaded = crossfade.triggered && state.repeatMode !== 'one' && !finished;
  if (!hasFaded) cancelEndFade();
  if (state.repeatMode === 'one') {
    el.nativeAudio.currentTime = 0;
    void playSmooth();
  } else if (finished) {
    markQueueEnded();
    saveQueueState();
  } else {
    if (hasFaded) crossfade.fadeInPending = true;
    playNextNaturally();
  }
}
