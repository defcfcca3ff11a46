/** What every frame shows of the playing song: the times, the progress bar and the visualizers. */

import { state } from '../../../shell/state';
import { isDraggingScrubber, trackDuration } from '../../controls/scrubber';
import { currentPosition } from '../../stream/place';
import { type Frame, wakeRenderLoop } from '../render-loop';
import { drawProgressBar, resetProgressBar } from './progress-bar';
import { resetStageBars } from './stage-bars';
import { showTimes } from './times';
import { drawVisualizers } from './visualizers';

/** A new song starts with an empty progress bar, and a silent stage. */
export function resetProgress(): void {
  resetProgressBar();
  resetStageBars();
  wakeRenderLoop();
}

/** Answers whether anything moves. */
export function drawPlayerBar(frame: Frame): boolean {
  const isDragging = isDraggingScrubber();
  const duration = trackDuration();
  const position = state.scrubberDragTargetTime ?? currentPosition();
  showTimes(position, duration);
  const target = duration > 0 ? Math.min(1, position / duration) : 0;
  const isBarMoving = drawProgressBar({ ...frame, target, isPlaying: state.isPlaying, isDragging });
  const isMusicMoving = drawVisualizers(frame);
  return isDragging || isBarMoving || isMusicMoving;
}
