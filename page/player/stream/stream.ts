/** Finds the sound of a song and gives it to the audio element. */

import type Hls from 'hls.js';
import type { StreamInfo } from '../../../shared/api';
import { pickStreamSrc } from '../../../shared/stream-source';
import type { Track } from '../../../shared/track';
import { el } from '../../shell/elements';
import { state } from '../../shell/state';
import { showToast } from '../../shell/toasts';
import { Tm, type TranslatableMessage, translateIfKnown } from '../../shell/words';
import { markPaused } from '../controls/play-state';
import { playSmooth } from '../transport';
import { loadHls } from './hls';
import { setTrackLoading } from './loading';
import { lookupByQuery, needsLookup } from './lookup';
import { takePreparedStream } from './prepared-stream';
import { openProxyTry, soundFailed } from './recovery';
import { requestStream } from './stream-request';

const OFFLINE = 'Offline: this track is not available in local cache';

/** Why a song has no sound. `kind` tells what may still help. */
export class StreamError extends Error {
  constructor(
    readonly kind: 'not-found' | 'failed' | 'told',
    /** What the listener reads; a server's own words stay as they are. */
    readonly words: string | TranslatableMessage,
  ) {
    super(String(words));
  }
}

let hlsInstance: Hls | null = null;

export function hasHls(): boolean {
  return hlsInstance !== null;
}

export function unloadAudio(): void {
  dropHls();
  const audio = el.nativeAudio;
  audio.pause();
  audio.removeAttribute('src');
  audio.load();
  // A position that somebody gave it while it was empty would come out in the next song.
  if (audio.currentTime > 0) audio.currentTime = 0;
  // Emptying the element swallows its "pause" event.
  if (state.isPlaying) markPaused();
}

/** A load has one request at a time: a new one, or giving up, ends the one before. */
export function newRequest(): AbortSignal {
  cancelRequest();
  state.currentAbortController = new AbortController();
  return state.currentAbortController.signal;
}

export function cancelRequest(): void {
  state.currentAbortController?.abort();
  state.currentAbortController = null;
}

/**
 * Looks the song up where only its name is known, and attaches its stream. Answers false when the load was
 * replaced meanwhile; fails with a `StreamError` when there is nothing to play.
 */
export async function findStream(track: Track, signal: AbortSignal, fresh: boolean): Promise<boolean> {
  if (needsLookup(track) && track.searchQuery) {
    const found = await lookupByQuery(track).catch(() => null);
    if (signal.aborted) return false;
    // The song's own address is a page of search results: it would play some other song.
    if (!found)
      throw new StreamError('not-found', Tm(navigator.onLine ? 'Could not load audio stream' : OFFLINE));
    adopt(track, found);
  }
  return attachStream(track, signal, fresh);
}

/** A song known by name becomes the recording that was found for it. */
export function adopt(track: Track, found: Track): void {
  track.id = found.id;
  track.url = found.url;
  track.thumbnail ||= found.thumbnail;
}

async function attachStream(track: Track, signal: AbortSignal, fresh: boolean): Promise<boolean> {
  const prepared = fresh ? null : takePreparedStream(track);
  // Also asked when it isn't waited for: the server gives way to the song that starts.
  const request = requestStream(track, { fresh, signal });
  if (prepared) request.catch(() => {});
  const answer = prepared ?? (await request);
  if (signal.aborted) return false;
  if (!answer?.success || !answer.streamUrl) {
    if (!navigator.onLine) {
      showToast(Tm(OFFLINE));
      throw new StreamError('told', OFFLINE);
    }
    const words = answer && 'error' in answer && answer.error;
    throw new StreamError('failed', words ? translateIfKnown(words) : Tm('Failed to extract audio stream'));
  }

  dropHls();
  el.nativeAudio.preload = 'auto';
  if (answer.isHls) {
    const Component = await loadHls();
    if (signal.aborted) return false;
    if (Component) {
      attachHls(Component, answer.streamUrl);
      return true;
    }
  }
  const source = pickStreamSrc(answer);
  openProxyTry(track, source === answer.streamUrl ? answer.proxyUrl : '');
  el.nativeAudio.src = source;
  startUnlessPaused();
  return true;
}

/** Sound that arrives after the listener pressed pause waits for Play. */
export function startUnlessPaused(): void {
  if (state.pausedByUser) setTrackLoading(false);
  else void playSmooth();
}

function attachHls(Component: typeof Hls, playlist: StreamInfo['streamUrl']): void {
  const hls = new Component({
    enableWorker: true,
    lowLatencyMode: true,
    maxBufferLength: 30,
    maxMaxBufferLength: 60,
    maxBufferSize: 30 * 1000 * 1000,
  });
  hlsInstance = hls;
  let recovered = false;
  hls.on(Component.Events.MANIFEST_PARSED, () => {
    if (hlsInstance === hls) startUnlessPaused();
  });
  hls.on(Component.Events.ERROR, (_, data) => {
    // Not by its request: a stall ends that one, and this stream may play on all the same.
    if (!data.fatal || hlsInstance !== hls) return;
    if (data.type === Component.ErrorTypes.MEDIA_ERROR && !recovered) {
      recovered = true;
      hls.recoverMediaError();
      startUnlessPaused();
      return;
    }
    soundFailed('HLS error', data.error);
  });
  hls.loadSource(playlist);
  hls.attachMedia(el.nativeAudio);
}

function dropHls(): void {
  const hls = hlsInstance;
  hlsInstance = null;
  try {
    hls?.destroy();
  } catch {
    // It is gone either way.
  }
}
