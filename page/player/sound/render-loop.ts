/** What moves in the player while music plays. So far: the time. */

import { el } from '../../shell/elements';
import { state } from '../../shell/state';
import { formatDuration } from '../duration';
import { currentPosition } from '../place';
import { isDraggingScrubber } from '../scrubber';

let frame = 0;

/** Draws from now on for as long as music plays, and at least once. */
export function startVisualizers(): void {
  cancelAnimationFrame(frame);
  frame = 0;
  if (state.isWindowVisible) draw();
}

/** The same, for callers that only want what they changed to be seen. */
export function wakeRenderLoop(): void {
  if (!frame) startVisualizers();
}

/** A new song starts with an empty progress bar. */
export function resetProgress(): void {}

/** The effects that a song's cover carries. */
export function applyVisualEffects(): void {}

function draw(): void {
  frame = state.isPlaying && state.isWindowVisible ? requestAnimationFrame(draw) : 0;
  const text = formatDuration(currentPosition());
  if (isDraggingScrubber() || !el.timeCurrent || el.timeCurrent.textContent === text) return;
  el.timeCurrent.textContent = text;
}
