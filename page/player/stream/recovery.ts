/**
 * What is tried when a song does not play, in this order: its direct stream through the local proxy, a fresh
 * lookup, the next song where the listener is going through a list, and a message.
 */

import type { Track } from '../../../shared/track';
import { el } from '../../shell/elements';
import { state } from '../../shell/state';
import { showToast, type ToastMessage } from '../../shell/toasts';
import { Tm } from '../../shell/words';
import { updatePlayPauseButton } from '../controls/play-button';
import { playNextNaturally } from '../queue/queue-moves';
import { queueFinished } from '../queue/upcoming';
import { applyAudioSettings } from '../sound/engine';
import { loadAgain, setTrackLoading } from './loading';
import { currentPosition, keepPlace } from './place';
import { logPlaybackIssue } from './playback-log';
import { planRetry } from './retries';
import { cancelRequest, findStream, newRequest, StreamError, startUnlessPaused, unloadAudio } from './stream';
import { cannotDecode, isUndecodable } from './undecodable';

const SKIP_DELAY_MS = 1200;
const MAX_SKIPS = 5;

/** Media error codes that another way to the same stream can cure. */
const NETWORK = 2;
const NOT_SUPPORTED = 4;

/** The load whose song is skipped, rather than reported, when it fails. */
let skipOnFailToken = -1;
let skippingToken = -1;
/** Songs skipped in a row. */
let failStreak = 0;
let proxyFallback: { token: number; track: Track; url: string } | null = null;

export function skipOnFailure(token: number): void {
  skipOnFailToken = token;
}

export function endFailStreak(): void {
  failStreak = 0;
}

/** A stream that was attached directly may be tried once through the proxy. */
export function openProxyTry(track: Track, url: string | undefined): void {
  proxyFallback = url ? { token: state.loadToken, track, url } : null;
}

/** One attempt of the current load, to its end: every failure is dealt with in here. */
export async function loadStream(track: Track, fresh: boolean): Promise<void> {
  const token = state.loadToken;
  const signal = newRequest();
  try {
    if (await findStream(track, signal, fresh)) applyAudioSettings();
  } catch (error) {
    if (signal.aborted) return;
    logPlaybackIssue(`Track playback notice${fresh ? ' (fresh retry)' : ''}`, error);
    const kind = error instanceof StreamError ? error.kind : 'failed';
    if (kind !== 'not-found' && retryFresh(token, track)) return;
    giveUp(token, kind === 'told' ? null : wordsOf(error));
  }
}

function tryProxyFallback(token: number, track: Track): boolean {
  const open = proxyFallback;
  proxyFallback = null;
  const code = el.nativeAudio.error?.code;
  if (code !== NETWORK && code !== NOT_SUPPORTED) return false;
  if (!open || open.token !== token || open.track !== track || !isCurrent(token, track)) return false;
  console.warn('Track playback: direct stream failed, trying the local proxy');
  keepPlace();
  el.nativeAudio.src = open.url;
  startUnlessPaused();
  return true;
}

/** Has the server find the song's stream anew instead of answering what it remembers. */
export function retryFresh(token: number, track: Track | null): boolean {
  if (!track || !isCurrent(token, track) || !state.trackLoading) return false;
  if (track.platform === 'local' || token === skippingToken) return false;
  const started = planRetry(() => {
    console.warn('Track playback: retrying with a fresh lookup');
    void loadStream(track, true);
  });
  if (!started) return false;
  keepPlace();
  unloadAudio();
  loadAgain();
  updatePlayPauseButton(false, true);
  return true;
}

/**
 * Ends a load that can't be helped. The element is emptied, so that Play starts the song again, from where
 * the listener was.
 */
export function giveUp(token: number, words: ToastMessage | null): void {
  const track = state.currentTrack;
  if (!track || token !== state.loadToken) return;
  const position = currentPosition();
  cancelRequest();
  unloadAudio();
  state.queueRestorePosition = position;
  // Somebody who has pressed pause wants neither another song nor a message; Play tries this one again.
  const skipping = !state.pausedByUser && skipTrack(track);
  if (!skipping) setTrackLoading(false);
  updatePlayPauseButton(false, skipping);
  if (!skipping && !state.pausedByUser) showToast(words, 'error');
}

/** Answers whether the next song follows. The load stays on until then. */
function skipTrack(track: Track): boolean {
  const token = state.loadToken;
  if (token === skippingToken) return true;
  if (token !== skipOnFailToken) return false;
  if (queueFinished() || failStreak >= Math.min(MAX_SKIPS, state.queue.length - 1)) {
    failStreak = 0;
    return false;
  }
  failStreak++;
  skippingToken = token;
  showToast(
    track.title
      ? Tm('Couldn\'t play "{0}", playing the next one', [track.title])
      : Tm("Couldn't play this song, playing the next one"),
  );
  setTimeout(() => {
    if (token !== state.loadToken) return;
    skippingToken = -1;
    // The song failed; the listener didn't leave it.
    if (!state.pausedByUser) playNextNaturally();
  }, SKIP_DELAY_MS);
  return true;
}

/** The element or the stream component reported that the sound is gone for good. */
export function soundFailed(what: string, error?: unknown): void {
  const token = state.loadToken;
  const track = state.currentTrack;
  if (!track) return;
  logPlaybackIssue(what, error);
  if (state.pausedByUser) {
    giveUp(token, null);
    return;
  }
  if (tryProxyFallback(token, track)) return;
  if (!state.trackLoading) loadAgain();
  if (retryFresh(token, track)) return;
  if (track.platform !== 'local') giveUp(token, Tm('Could not play this song. Try again or skip.'));
  else if (isUndecodable(el.nativeAudio.error)) giveUp(token, cannotDecode(track.title));
  else giveUp(token, Tm('File missing from library'));
}

function isCurrent(token: number, track: Track): boolean {
  return token === state.loadToken && track === state.currentTrack;
}

function wordsOf(error: unknown): ToastMessage {
  if (error instanceof StreamError) return error.words;
  return (error instanceof Error && error.message) || Tm('Could not load audio stream');
}
