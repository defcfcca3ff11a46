/** A stream that stops delivering in the middle of a song is looked up again and goes on where it stopped. */

import { el } from '../../shell/elements';
import { state } from '../../shell/state';
import { applyAudioSettings } from '../sound/engine';
import { dropPlace, keepPlace } from './place';
import { cancelRequest, findStream, newRequest } from './stream';

const STALL_MS = 12_000;

let timer = 0;
/** The search for a stream that is to take the place of a stalled one. */
let reopening: AbortSignal | null = null;

export function cancelStallWatch(): void {
  clearTimeout(timer);
  timer = 0;
}

/** It sounds: where the old stream has come back by itself, no other one is needed. */
export function endStall(): void {
  cancelStallWatch();
  if (!reopening || reopening.aborted) return;
  reopening = null;
  cancelRequest();
  dropPlace();
}

/** One stall is reported more than once; the time counts from the first report. */
export function watchStall(): void {
  if (timer) return;
  const token = state.loadToken;
  const track = state.currentTrack;
  timer = window.setTimeout(() => {
    timer = 0;
    const audio = el.nativeAudio;
    const isStalled = !audio.paused && audio.readyState < audio.HAVE_FUTURE_DATA;
    // A load that hasn't begun to play has a watch of its own.
    if (token !== state.loadToken || !track || !isStalled || state.trackLoading) return;
    if (track.platform === 'local') return;
    if (navigator.onLine) void reopen();
    // The network can come back at any time.
    else watchStall();
  }, STALL_MS);
}

async function reopen(): Promise<void> {
  const track = state.currentTrack;
  if (!track) return;
  console.warn('Track playback: stalled, looking the stream up again');
  const signal = newRequest();
  reopening = signal;
  keepPlace();
  const attached = await findStream(track, signal, true).catch(() => false);
  if (signal.aborted) return;
  reopening = null;
  if (attached) applyAudioSettings();
  else {
    dropPlace();
    watchStall();
  }
}
