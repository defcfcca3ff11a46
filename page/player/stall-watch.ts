/** A stream that stops delivering in the middle of a song is looked up again and goes on where it stopped. */

import { el } from '../shell/elements';
import { state } from '../shell/state';
import { dropPlace, keepPlace } from './place';
import { applyAudioSettings } from './sound/engine';
import { findStream, newRequest } from './stream';

const STALL_MS = 12_000;

let timer = 0;

export function cancelStallWatch(): void {
  clearTimeout(timer);
  timer = 0;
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
  keepPlace();
  const attached = await findStream(track, signal, true).catch(() => false);
  if (signal.aborted) return;
  if (attached) applyAudioSettings();
  else {
    dropPlace();
    watchStall();
  }
}
