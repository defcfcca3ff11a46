/**
 * What moves in the player: one loop for the player bar, the visualizers and what others add. It runs while music
 * plays or the progress bar is dragged; otherwise whoever changes something asks for a frame.
 */

import { SelvoPerf } from '../../shell/device/perf';
import { el } from '../../shell/elements';
import { state } from '../../shell/state';
import { audioEngine } from './engine';

export interface Frame {
  /** Of the animation clock. */
  time: number;
  /** Since the frame before. */
  seconds: number;
}

/** After a longer wait than this the wave goes on as if there had been none. */
const LONGEST_STEP_S = 0.1;
const USUAL_STEP_S = 0.016;
/** Where only the time moves, it is enough to look as its seconds, and their halves, pass. */
const CALM_MS = 500;

let animationFrameId = 0;
let calmTimer = 0;
/** Of the animation clock; none before the first frame of a run. */
let lastFrameTime: number | null = null;

const drawings: (() => boolean)[] = [];
let drawBar: (frame: Frame) => boolean = () => false;

/** Adds a drawing to every frame. It answers whether it needs the next frame too. */
export function drawEachFrame(draw: () => boolean): void {
  drawings.push(draw);
}

/**
 * The player's own drawing comes last, since the others may measure: after a new time was written, the page would be
 * laid out twice.
 */
export function drawLast(draw: typeof drawBar): void {
  drawBar = draw;
}

/** Draws as long as something moves, and at least one frame. */
export function wakeRenderLoop(): void {
  clearTimeout(calmTimer);
  if (state.isWindowVisible) animationFrameId ||= requestAnimationFrame(drawFrame);
}

export function stopRenderLoop(): void {
  clearTimeout(calmTimer);
  cancelAnimationFrame(animationFrameId);
  animationFrameId = 0;
  lastFrameTime = null;
  audioEngine.setAnalyserEnabled(false);
}

function drawFrame(time: number): void {
  animationFrameId = 0;
  const { isPlaying } = state;
  const isDragging = state.scrubberDragTargetTime !== null;
  const isCapped = lastFrameTime !== null && time - lastFrameTime < shortestFrameMs();
  if (isCapped && (isPlaying || isDragging)) {
    wakeRenderLoop();
    return;
  }
  const seconds =
    lastFrameTime === null ? USUAL_STEP_S : Math.min(LONGEST_STEP_S, (time - lastFrameTime) / 1000);
  lastFrameTime = time;

  const moving = [...drawings.map((draw) => draw()), drawBar({ time, seconds })];
  if (moving.includes(true)) wakeRenderLoop();
  else if (isPlaying)
    calmTimer = window.setTimeout(wakeRenderLoop, untilNextHalf(el.nativeAudio.currentTime));
  else stopRenderLoop();
}

/** A little later, since a timer that comes too early would come twice. */
function untilNextHalf(position: number): number {
  return CALM_MS - ((position * 1000) % CALM_MS) + 30;
}

function shortestFrameMs(): number {
  const isSlowPhone = document.documentElement.classList.contains('slow-phone');
  const isPerf = document.body.classList.contains('perf');
  const cap = isSlowPhone ? 12 : isPerf ? 30 : SelvoPerf.fpsCap();
  // The clock's ticks are never quite even.
  return cap ? 1000 / cap - 1 : 0;
}
