/** The strip on which a part is picked: waveform, handles, read-outs and playhead. */

import { clamp } from '../../../shared/clamp';
import { canvasColours } from '../../player/sound/drawing/canvas-colours';
import { byId } from '../../shell/elements';
import { formatPreciseTime } from '../../shell/widgets/duration';
import { fitCanvas } from '../fit-canvas';
import { type Edge, type TrimDraft, timeAfterKey } from './draft';

interface Editor {
  draft(): TrimDraft;
  moveEdge(edge: Edge, seconds: number): void;
  playFrom(seconds: number): void;
}

const EDGES: Edge[] = ['start', 'end'];

const shareOf = (seconds: number, { dur }: TrimDraft) => clamp(seconds / Math.max(1, dur), 0, 1);

export function drawStage(draft: TrimDraft, peaks: number[]): void {
  for (const edge of EDGES) {
    const time = formatPreciseTime(draft[edge]);
    const handle = byId(`trim-handle-${edge}`);
    byId('trim-stage')?.style.setProperty(`--${edge}`, `${shareOf(draft[edge], draft) * 100}%`);
    byId(`trim-read-${edge}`)?.replaceChildren(time);
    handle?.firstElementChild?.replaceChildren(time);
    handle?.setAttribute('aria-valuemax', String(draft.dur));
    handle?.setAttribute('aria-valuenow', String(draft[edge]));
    handle?.setAttribute('aria-valuetext', time);
  }
  byId('trim-read-duration')?.replaceChildren(formatPreciseTime(draft.end - draft.start));
  renderTrimWave(peaks, shareOf(draft.start, draft), shareOf(draft.end, draft));
}

function renderTrimWave(peaks: number[], from: number, to: number): void {
  const surface = fitCanvas(byId('trim-canvas', 'canvas'));
  if (!surface) return;
  const { pen, width, height } = surface;
  const { lit, ink } = canvasColours();
  const step = width / peaks.length;
  peaks.forEach((peak, bar) => {
    const at = bar / (peaks.length - 1);
    const isKept = at >= from - 0.01 && at <= to + 0.01;
    const tall = Math.max(6, peak * (height - 16));
    pen.fillStyle = isKept ? lit : ink;
    pen.globalAlpha = isKept ? 1 : 0.22;
    pen.beginPath();
    pen.roundRect((bar + 0.2) * step, (height - tall) / 2, 0.6 * step, tall, 2);
    pen.fill();
  });
}

/** `position` is null while another song plays, or none. */
export function showPlayhead(draft: TrimDraft, position: number | null): void {
  const playhead = byId('trim-playhead');
  playhead?.classList.toggle('hidden', position === null);
  playhead?.style.setProperty('left', `${shareOf(position ?? 0, draft) * 100}%`);
}

export function setUpStage(editor: Editor): void {
  const stage = byId('trim-stage');
  if (!stage) return;
  const timeAt = ({ clientX }: PointerEvent) => {
    const { left, width } = stage.getBoundingClientRect();
    return width ? ((clientX - left) / width) * editor.draft().dur : 0;
  };
  stage.addEventListener('pointerdown', (event) => {
    if (event.button === 0) editor.playFrom(timeAt(event));
  });
  for (const edge of EDGES) setUpHandle(edge, editor, timeAt);
}

function setUpHandle(edge: Edge, editor: Editor, timeAt: (event: PointerEvent) => number): void {
  const handle = byId(`trim-handle-${edge}`);
  if (!handle) return;
  // How far beside its edge the handle is held, so that it doesn't jump under the pointer.
  let grip = 0;
  handle.addEventListener('pointerdown', (event) => {
    event.stopPropagation();
    if (event.button !== 0) return;
    grip = timeAt(event) - editor.draft()[edge];
    handle.setPointerCapture(event.pointerId);
    handle.classList.add('dragging');
  });
  handle.addEventListener('pointermove', (event) => {
    if (handle.hasPointerCapture(event.pointerId)) editor.moveEdge(edge, timeAt(event) - grip);
  });
  handle.addEventListener('lostpointercapture', () => handle.classList.remove('dragging'));
  handle.addEventListener('keydown', (event) => {
    const time = timeAfterKey(editor.draft()[edge], event);
    if (time === null) return;
    event.preventDefault();
    editor.moveEdge(edge, time);
  });
}
