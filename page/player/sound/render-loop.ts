/**
 * What moves in the player: one loop for the progress bar, the times, the visualizers and the lyrics. It runs
 * while music plays or the progress bar is dragged; otherwise whoever changes something asks for a frame.
 */

import { el } from '../../shell/elements';
import { state } from '../../shell/state';
import { miniLyricsShown, updateMiniLyricsHighlight, updateSyncedLyricsHighlight } from '../neighbours';
import { currentPosition } from '../place';
import { isDraggingScrubber, trackDuration } from '../scrubber';
import { surfaceOf } from './drawing/canvases';
import { drawProgressBar, resetProgressBar } from './drawing/progress-bar';
import { showTimes } from './drawing/times';
import { drawVisualizers } from './drawing/visualizers';
import { audioEngine } from './engine';

/** After a longer wait than this the wave goes on as if there had been none. */
const LONGEST_STEP_S = 0.1;
const USUAL_STEP_S = 0.016;

let animationFrameId = 0;
/** Of the animation clock; none before the first frame of a run. */
let lastFrameTime: number | null = null;

/** Draws as long as something moves, and at least one frame. */
export function wakeRenderLoop(): void {
  if (state.isWindowVisible) animationFrameId ||= requestAnimationFrame(drawFrame);
}

export function stopRenderLoop(): void {
  cancelAnimationFrame(animationFrameId);
  animationFrameId = 0;
  lastFrameTime = null;
  audioEngine.setAnalyserEnabled(false);
}

/** A new song starts with an empty progress bar. */
export function resetProgress(): void {
  resetProgressBar();
  wakeRenderLoop();
}

function drawFrame(time: number): void {
  animationFrameId = 0;
  const isDragging = isDraggingScrubber();
  const isMoving = state.isPlaying || isDragging;
  if (isMoving && lastFrameTime !== null && time - lastFrameTime < shortestFrameMs()) {
    wakeRenderLoop();
    return;
  }
  const seconds =
    lastFrameTime === null ? USUAL_STEP_S : Math.min(LONGEST_STEP_S, (time - lastFrameTime) / 1000);
  lastFrameTime = time;

  const isSettling = drawVisualizers(time);
  const duration = trackDuration();
  const position = state.scrubberDragTargetTime ?? currentPosition();
  showTimes(position, duration);
  const target = duration > 0 ? Math.min(1, position / duration) : 0;
  const bar = surfaceOf('progress');
  if (bar) drawProgressBar(bar, { target, seconds, isPlaying: state.isPlaying, isDragging });
  if (state.isPlaying) followLyrics();

  if (isMoving || isSettling) wakeRenderLoop();
  else stopRenderLoop();
}

/** The first cap that applies counts; 0 stands for the screen's own rate. */
function shortestFrameMs(): number {
  const cap = document.documentElement.classList.contains('slow-phone')
    ? 12
    : document.body.classList.contains('perf')
      ? 30
      : Number.parseInt(localStorage.getItem('plovik_fps_cap') ?? '', 10);
  return cap > 0 ? 1000 / cap - 1 : 0;
}

function followLyrics(): void {
  const { currentTime } = el.nativeAudio;
  if (state.isRightPanelOpen || state.isTvKaraokeOpen) updateSyncedLyricsHighlight(currentTime);
  else if (miniLyricsShown()) updateMiniLyricsHighlight(currentTime);
}
