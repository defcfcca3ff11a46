/** The one button for pause and play. */

import { state } from '../shell/state';
import { endSleepFade } from './controls/sleep-timer';
import { currentLoad } from './load';
import { pauseSmooth, playSmooth } from './playback';
import { playNext } from './queue/queue-moves';
import { saveQueueState } from './queue/queue-store';
import { playTrack } from './start';
import { continueFrom, currentPosition, hasSource } from './stream/place';
import { hasPlayedOut } from './trims';

/** People press Play twice when a restored song takes its time: the second press isn't a pause. */
const RESTORE_GUARD_MS = 15_000;
/** Less than this, or this close to the end, isn't worth going back to. */
const LEAST_PLACE_S = 3;
const END_PLACE_S = 5;

export function togglePlayPause(): void {
  const load = currentLoad();
  const isResuming = load.isResumed && performance.now() - load.startedAt < RESTORE_GUARD_MS;
  if (state.trackLoading && isResuming) return;
  if (!state.currentTrack) {
    toggleWithoutTrack();
  } else if (state.trackLoading || state.isPlaying) {
    pauseSmooth();
    saveQueueState();
  } else if (hasPlayedOut() && !state.isRepeat) {
    playNext();
  } else if (hasSource()) {
    endSleepFade();
    void playSmooth();
  } else {
    resumeTrack();
  }
}

function toggleWithoutTrack(): void {
  const [first] = state.queue;
  if (first) void playTrack(first);
  else if (hasSource() && state.isPlaying) pauseSmooth();
  else if (hasSource()) void playSmooth();
}

/** A restored song, or one that was given up, has no sound attached: find it, and go on where it was. */
function resumeTrack(): void {
  const position = currentPosition();
  const { isRestored } = currentLoad();
  void playTrack(state.currentTrack);
  currentLoad().isResumed = isRestored;
  if (position > LEAST_PLACE_S) continueFrom(position, END_PLACE_S);
}
