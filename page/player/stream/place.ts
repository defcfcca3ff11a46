/**
 * Where a song goes on when its sound has to be opened again: after a restart of the application, or when a
 * stream died in the middle of it.
 */

import { el } from '../../shell/elements';
import { state } from '../../shell/state';
import { formatDuration } from '../../shell/widgets/duration';
import { wakeRenderLoop } from '../sound/render-loop';

interface Place {
  /** The load that it belongs to. */
  token: number;
  /** Seconds into the song. */
  position: number;
  /** This close to the end, the song starts over instead. */
  tail: number;
}

let place: Place | null = null;

/** Asks for the position as soon as the sound of the current load is known. */
export function continueFrom(position: number, tail: number): void {
  place = { token: state.loadToken, position, tail };
}

/** Call before the element lets go of a song that will be opened again. */
export function keepPlace(): void {
  const position = currentPosition();
  if (pendingPlace() === null && position > 1) continueFrom(position, 2);
}

export function dropPlace(): void {
  place = null;
}

/** How far the listener is in the current song, whether or not its sound is there. */
export function currentPosition(): number {
  const pending = pendingPlace();
  if (pending !== null) return pending;
  const audio = el.nativeAudio;
  if (hasSource() && Number.isFinite(audio.currentTime)) return audio.currentTime;
  return state.queueRestorePosition ?? 0;
}

/** The element's attribute tells it; its `currentSrc` outlives an unload. */
export function hasSource(): boolean {
  return Boolean(el.nativeAudio.getAttribute('src'));
}

/** Every seek goes through here: a position given to an emptied element would come out in the next song. */
export function seekTo(position: number): void {
  const audio = el.nativeAudio;
  const isOpen = hasSource() && audio.readyState >= audio.HAVE_METADATA;
  const isOpening = pendingPlace() !== null || (!isOpen && state.trackLoading);
  if (isOpening) continueFrom(position, 0);
  if (isOpen) audio.currentTime = position;
  else if (!isOpening) state.queueRestorePosition = position;
  if (el.timeCurrent) el.timeCurrent.textContent = formatDuration(position);
  // An element without sound reports no seek.
  if (!isOpen) wakeRenderLoop();
}

/** For the element's "loadedmetadata". */
export function goToPlace(): void {
  const wanted = place;
  place = null;
  if (!wanted || wanted.token !== state.loadToken) return;
  const { duration } = el.nativeAudio;
  if (!duration || wanted.position < duration - wanted.tail) el.nativeAudio.currentTime = wanted.position;
}

function pendingPlace(): number | null {
  return place?.token === state.loadToken ? place.position : null;
}
