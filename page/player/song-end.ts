/** What follows when a song is over, or the part of it that the listener keeps. */

import { trimAction } from '../../shared/songs/trim';
import { el } from '../shell/elements';
import { state } from '../shell/state';
import { updatePlayPauseButton } from './controls/play-button';
import { isDraggingScrubber } from './controls/scrubber';
import { endSleepTimer } from './controls/sleep-timer';
import { currentLoad } from './load';
import { playSmooth } from './playback';
import { playNextNaturally } from './queue/queue-moves';
import { saveQueueState } from './queue/queue-store';
import { queueFinished } from './queue/upcoming';
import { cancelEndFade, crossfade } from './sound/crossfade';
import { audioEngine } from './sound/engine';
import { getTrackTrim } from './trims';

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
    currentLoad().hasEndedQueue = true;
    saveQueueState();
  } else {
    if (hasFaded) crossfade.fadeInPending = true;
    playNextNaturally();
  }
}

/** The first step of every tick; true when it moved the song, so that the tick's other work is void. */
export function enforceTrackTrim(): boolean {
  const audio = el.nativeAudio;
  if (isDraggingScrubber()) return false;
  const trim = getTrackTrim(state.currentTrack);
  const action = trimAction(trim, audio.currentTime);
  if (!trim || !action || (action === 'end' && audio.paused)) return false;
  if (action === 'start') {
    audio.currentTime = trim.start;
  } else if (state.sleepTimer?.mode === 'end' || (!state.isRepeat && queueFinished())) {
    // What stops at a song's real end stops here too.
    audio.pause();
    audio.dispatchEvent(new Event('ended'));
  } else if (state.isRepeat) {
    audio.currentTime = trim.start;
  } else {
    if (crossfade.triggered) crossfade.fadeInPending = true;
    playNextNaturally();
  }
  return true;
}
