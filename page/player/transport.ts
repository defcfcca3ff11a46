/** Pause and play, each with a short fade, and the one button for both. */

import { trimAction } from '../../shared/songs/trim';
import { el } from '../shell/elements';
import { state } from '../shell/state';
import { updatePlayPauseButton } from './controls/play-button';
import { markLeft, markPaused, markPlaying } from './controls/play-state';
import { playNext } from './queue/queue-moves';
import { saveQueueState } from './queue/queue-store';
import {
  crossfade,
  dropCrossfadePrep,
  isTailSounding,
  pauseCrossfade,
  resumeCrossfadeTail,
} from './sound/crossfade';
import { audioEngine, initAudioContext } from './sound/engine';
import { playTrack } from './start';
import { setTrackLoading } from './stream/loading';
import { continueFrom, currentPosition, hasSource } from './stream/place';
import { logPlaybackIssue } from './stream/playback-log';
import { retryFresh } from './stream/recovery';
import { hasHls } from './stream/stream';
import { getTrackTrim } from './trims';

const PAUSE_AFTER_MS = 280;
const PAUSE_TIME_CONSTANT = 0.06;
const PLAY_TIME_CONSTANT = 0.05;
/** Waking the sound can hang while the page is in the background; play must not wait for it. */
const LONGEST_WAKE_MS = 400;

/** People press Play twice when a restored song takes its time: the second press isn't a pause. */
const RESTORE_GUARD_MS = 15_000;
/** Less than this, or this close to the end, isn't worth going back to. */
const LEAST_PLACE_S = 3;
const END_PLACE_S = 5;

/** Raised by every pause and play. */
let smoothFadeToken = 0;
let pauseTimer = 0;
let isAppClosing = false;
/** The load on which a queue that plays once came to its end. */
let queueEndedToken = -1;
/** No song was started since the saved queue came back. */
let restoredToken = -1;
let restoreLoadToken = -1;
let resumedAt = Number.NEGATIVE_INFINITY;

export function markQueueEnded(): void {
  queueEndedToken = state.loadToken;
}

export function markQueueRestored(): void {
  restoredToken = state.loadToken;
}

export function setUpTransport(): void {
  window.addEventListener('beforeunload', () => {
    isAppClosing = true;
  });
  window.addEventListener('pagehide', markLeft);
}

export function pauseSmooth(): void {
  beginPause();
  if (isAppClosing || (el.nativeAudio.paused && !isTailSounding())) {
    stop();
    return;
  }
  audioEngine.glideFade(0, PAUSE_TIME_CONSTANT);
  pauseTimer = window.setTimeout(stop, PAUSE_AFTER_MS);
}

/** The element still plays, but only to fade out. */
export function isPausing(): boolean {
  return pauseTimer !== 0;
}

/** For a sound that has faded already. */
export function pauseNow(): void {
  beginPause();
  stop();
}

function beginPause(): void {
  beginFade();
  state.pausedByUser = true;
  setTrackLoading(false);
  markPaused();
  updatePlayPauseButton(false);
  dropCrossfadePrep();
}

/** What an older pause or play still had to do is void. */
function beginFade(): number {
  clearTimeout(pauseTimer);
  pauseTimer = 0;
  return ++smoothFadeToken;
}

function stop(): void {
  pauseTimer = 0;
  audioEngine.setFade(0);
  el.nativeAudio.pause();
  pauseCrossfade();
  audioEngine.flushEffects();
}

export async function playSmooth(): Promise<void> {
  const audio = el.nativeAudio;
  const token = beginFade();
  state.pausedByUser = false;
  markPlaying();
  updatePlayPauseButton(true, state.trackLoading);
  resumeCrossfadeTail();
  initAudioContext();
  if (audioEngine.isSuspended()) {
    const limit = new Promise((resolve) => setTimeout(resolve, LONGEST_WAKE_MS));
    await Promise.race([audioEngine.resumeAudioContext(), limit]);
    if (token !== smoothFadeToken) return;
  }

  // What still sounds, a fading pause or the song before a crossfade, goes on from where it is.
  if (audio.paused && !crossfade.fadeInPending) audioEngine.setFade(0);
  const load = state.loadToken;
  const source = audio.src;
  audio.play().catch((error: unknown) => {
    const isReplaced =
      load !== state.loadToken || token !== smoothFadeToken || (source !== audio.src && !hasHls());
    playRefused(error, isReplaced);
  });
  audioEngine.glideFade(1, PLAY_TIME_CONSTANT);
}

function playRefused(error: unknown, isReplaced: boolean): void {
  // A newer pause, song or stream interrupted it.
  if (isReplaced || (error instanceof DOMException && error.name === 'AbortError')) return;
  logPlaybackIssue('Play error', error);
  // A media error has an event of its own.
  if (el.nativeAudio.error || !el.nativeAudio.paused) return;
  if (retryFresh(state.loadToken, state.currentTrack)) return;
  setTrackLoading(false);
  markPaused();
  updatePlayPauseButton(false);
}

export function togglePlayPause(): void {
  if (state.trackLoading && isRestoring()) return;
  if (!state.currentTrack) {
    toggleWithoutTrack();
  } else if (state.trackLoading || state.isPlaying) {
    pauseSmooth();
    saveQueueState();
  } else if (queueEndedToken === state.loadToken && hasEnded()) {
    queueEndedToken = -1;
    playNext();
  } else if (hasSource()) {
    void playSmooth();
  } else {
    resumeTrack();
  }
}

function toggleWithoutTrack(): void {
  const first = state.queue[0];
  if (first) void playTrack(first);
  else if (hasSource() && state.isPlaying) pauseSmooth();
  else if (hasSource()) void playSmooth();
}

/** A restored song, or one that was given up, has no sound attached: find it, and go on where it was. */
function resumeTrack(): void {
  const track = state.currentTrack;
  if (!track) return;
  const position = currentPosition();
  const isRestored = restoredToken === state.loadToken;
  void playTrack(track);
  if (position > LEAST_PLACE_S) continueFrom(position, END_PLACE_S);
  if (!isRestored) return;
  restoreLoadToken = state.loadToken;
  resumedAt = performance.now();
}

function isRestoring(): boolean {
  return restoreLoadToken === state.loadToken && performance.now() - resumedAt < RESTORE_GUARD_MS;
}

/** The last song's kept part can be over before the song is. */
function hasEnded(): boolean {
  const audio = el.nativeAudio;
  return audio.ended || trimAction(getTrackTrim(state.currentTrack), audio.currentTime) === 'end';
}
