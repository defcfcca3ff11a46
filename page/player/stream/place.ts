/** How far the listener is in the current song, and where it goes on when its sound has to be opened again. */

import { el } from '../../shell/elements';
import { formatDuration } from '../../shell/widgets/duration';
import { currentLoad } from '../load';
import { wakeRenderLoop } from '../sound/render-loop';
import { isLive } from './hls';

/** Asks for the position as soon as the sound of the current load is known. */
export function continueFrom(position: number, tail: number): void {
  currentLoad().place = { position, tail };
}

/** Call before the element lets go of a song that will be opened again. */
export function keepPlace(): void {
  const position = currentPosition();
  if (!currentLoad().place && position > 1) continueFrom(position, 2);
}

export function dropPlace(): void {
  currentLoad().place = null;
}

/** Whether or not its sound is there. */
export function currentPosition(): number {
  const { place } = currentLoad();
  if (place) return place.position;
  const { currentTime } = el.nativeAudio;
  return hasSource() && Number.isFinite(currentTime) ? currentTime : 0;
}

/** The element's attribute tells it; its `currentSrc` outlives an unload. */
export function hasSource(): boolean {
  return Boolean(el.nativeAudio.getAttribute('src'));
}

/** From this computer, which takes no network. */
export function isSoundHere(): boolean {
  return /\/api\/(local-track|downloaded-track|library-file)\?/.test(el.nativeAudio.src);
}

/** Every seek goes through here: a position given to an emptied element would come out in the next song. */
export function seekTo(position: number): void {
  const audio = el.nativeAudio;
  const isOpen = hasSource() && audio.readyState >= audio.HAVE_METADATA;
  if (!isOpen || currentLoad().place) continueFrom(position, 0);
  if (isOpen) audio.currentTime = position;
  if (el.timeCurrent) el.timeCurrent.textContent = formatDuration(position);
  // An element without sound reports no seek.
  if (!isOpen) wakeRenderLoop();
}

/** For the element's "loadedmetadata". */
export function goToPlace(): void {
  const load = currentLoad();
  const { place } = load;
  load.place = null;
  if (!place) return;
  // It has gone on meanwhile.
  if (isLive()) return;
  const { duration } = el.nativeAudio;
  if (!duration || place.position < duration - place.tail) el.nativeAudio.currentTime = place.position;
}
