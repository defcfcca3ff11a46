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
  /**
   * What moves by less than a pixel from frame to frame waits for these, so that all of it is drawn together and the
   * engine has nothing to do in between.
   */
  isFull: boolean;
}

/** After a longer wait than this the wave goes on as if there had been none. */
const LONGEST_STEP_S = 0.1;
const USUAL_STEP_S = 0.016;
/** From one full frame to the next. */
const FULL_MS = 24;
/** Where only the time moves, it is enough to look as its seconds, and their halves, pass. */
const CALM_MS = 500;

let animationFrameId = 0;
let calmTimer = 0;
/** Of the animation clock; none before the first frame of a run. */
let lastFrameTime: number | null = null;
let lastFullTime: number | null = null;

const drawings: ((frame: Frame) => boolean)[] = [];
let drawBar: (frame: Frame) => boolean = () => false;

/** Adds a drawing to every frame. It answers whether it needs the next frame too. */
export function drawEachFrame(draw: (frame: Frame) => boolean): void {
  drawings.push(draw);
}

/**
 * The player's own drawing comes last, since the others may measure: after a new time was written, the page would be
 * laid out twice.
 */
export function drawLast(draw: typeof drawBar): void {
  drawBar = draw;
}

/** Draws as long as something moves, and at least one full frame. */
export function wakeRenderLoop(): void {
  lastFullTime = null;
  askForFrame();
}

function askForFrame(): void {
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
    askForFrame();
    return;
  }
  const seconds =
    lastFrameTime === null ? USUAL_STEP_S : Math.min(LONGEST_STEP_S, (time - lastFrameTime) / 1000);
  lastFrameTime = time;

  const isFull = isDragging || lastFullTime === null || time - lastFullTime >= FULL_MS;
  if (isFull) lastFullTime = time;
  const frame = { time, seconds, isFull };
  const moving = [...drawings, drawBar].map((draw) => draw(frame));
  if (moving.includes(true)) askForFrame();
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
