/**
 * What the spectrum behind the player bar is painted with: it fades upwards and towards both ends, and is cut into
 * fine rules. As a mask in the style sheet the same would be blended anew whenever anything moves over it.
 */

import type { Surface } from './surface';

const RULE_PX = 2;
const STEP_PX = 6;
/** How much shows at each part of the width. */
const FADE: readonly [place: number, share: number][] = [
  [0, 0],
  [0.14, 0.25],
  [0.32, 1],
  [0.68, 1],
  [0.86, 0.25],
  [1, 0],
];

interface Ink {
  /** What it was made for. */
  key: string;
  pattern: CanvasPattern | null;
}

let ink: Ink = { key: '', pattern: null };

/** `tall` is the highest that a bar gets. */
export function backdropInk(
  surface: Surface,
  { colour, tall, isCut }: { colour: string; tall: number; isCut: boolean },
): CanvasPattern | string {
  const { canvas, context, width, height } = surface;
  const key = [canvas.width, canvas.height, colour, tall, isCut].join();
  if (ink.key !== key) {
    const sheet = drawSheet(surface, colour, tall, isCut);
    const pattern = context?.createPattern(sheet, 'no-repeat') ?? null;
    pattern?.setTransform(new DOMMatrix().scale(width / canvas.width, height / canvas.height));
    ink = { key, pattern };
  }
  return ink.pattern ?? colour;
}

function drawSheet({ canvas, width, height }: Surface, colour: string, tall: number, isCut: boolean) {
  const sheet = new OffscreenCanvas(canvas.width, canvas.height);
  const context = sheet.getContext('2d');
  if (!context) return sheet;
  context.scale(canvas.width / width, canvas.height / height);
  const upwards = context.createLinearGradient(0, height, 0, height - tall);
  upwards.addColorStop(0, colour);
  upwards.addColorStop(1, `rgb(from ${colour} r g b / 0)`);
  context.fillStyle = upwards;
  const step = isCut ? STEP_PX : width;
  for (let left = 0; left < width; left += step) context.fillRect(left, 0, isCut ? RULE_PX : step, height);

  const sideways = context.createLinearGradient(0, 0, width, 0);
  for (const [place, share] of FADE) sideways.addColorStop(place, `rgb(0 0 0 / ${share})`);
  context.globalCompositeOperation = 'destination-in';
  context.fillStyle = sideways;
  context.fillRect(0, 0, width, height);
  return sheet;
}
