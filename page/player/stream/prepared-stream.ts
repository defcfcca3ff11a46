/**
 * A song under a pressed button is about to be played: its stream is found, and the sound's beginning loaded,
 * before the button is let go.
 */

import type { StreamInfo } from '../../../shared/api';
import { pickStreamSrc } from '../../../shared/stream-source';
import type { Track } from '../../../shared/track';
import { needsLookup } from './lookup';
import { requestStream } from './stream-request';

const GOOD_FOR_MS = 5000;

let pressed: Track | null = null;
let prepared: { track: Track; answer: StreamInfo } | null = null;
let letBeginningGo = () => {};

export function prepareStream(track: Track): void {
  dropPreparedStream();
  pressed = track;
  if (track.platform === 'local' || needsLookup(track)) return;
  const keep = (answer: Awaited<ReturnType<typeof requestStream>>) => {
    if (pressed === track && !prepared && answer?.success) keepFor(track, answer);
  };
  // Without it the song is looked up when it starts.
  requestStream(track, { isAhead: true }).then(keep, () => {});
}

/** The press has become something else than a click, a drag for example. */
export function dropPreparedStream(): void {
  pressed = null;
  prepared = null;
  letBeginningGo();
}

function keepFor(track: Track, answer: StreamInfo): void {
  prepared = { track, answer };
  const beginning = answer.isHls ? null : loadBeginning(answer);
  const timer = setTimeout(dropPreparedStream, GOOD_FOR_MS);
  letBeginningGo = () => {
    letBeginningGo = () => {};
    clearTimeout(timer);
    beginning?.removeAttribute('src');
    beginning?.load();
  };
}

/** The engine shares what it has loaded with the player's own element, if both ask in the same way. */
function loadBeginning(answer: StreamInfo): HTMLAudioElement {
  const audio = new Audio();
  audio.crossOrigin = 'anonymous';
  audio.preload = 'metadata';
  audio.src = pickStreamSrc(answer);
  return audio;
}

/** What was prepared for the song that starts now, once. */
export function takePreparedStream(track: Track): StreamInfo | null {
  const found = prepared;
  prepared = null;
  pressed = null;
  return found?.track === track ? found.answer : null;
}
