/** The cover's colours as light: two tiny canvases that the style sheet stretches and lets drift. */

import { standsStill } from '../../player/sound/drawing/still';
import { byId } from '../../shell/elements';
import { make } from '../../shell/widgets/make';
import { extractCoverPalette, type Palette } from './cover-palette';

const WIDTH = 96;
const HEIGHT = 54;
const BLEND_MS = 700;

/** Where the spots of colour lie, as shares of width and height. */
const SPOTS = [
  [0.12, 0.18],
  [0.85, 0.15],
  [0.22, 0.82],
  [0.82, 0.78],
  [0.48, 0.32],
  [0.55, 0.68],
  [0.18, 0.48],
  [0.88, 0.46],
  [0.36, 0.14],
  [0.66, 0.88],
] as const;
/** The second canvas begins half way through the spots, so that the two differ. */
const SEED_STEP = 5;

/** The cover whose colours are painted or on their way. */
let tvkAmbientCover: string | null = null;
let blendFrame = 0;

export async function syncTvkAmbientBg(cover: string): Promise<void> {
  const host = byId('tvk-ambient-bg');
  if (!host || cover === tvkAmbientCover) return;
  tvkAmbientCover = cover;
  const palette = await extractCoverPalette(cover);
  if (cover !== tvkAmbientCover) return;
  if (!host.firstChild) host.append(layer('tvk-liquid-layer'), layer('tvk-liquid-layer tvk-liquid-layer-b'));
  blendTo([...host.querySelectorAll('canvas')], palette);
}

function layer(className: string): HTMLCanvasElement {
  return Object.assign(make('canvas', className), { width: WIDTH, height: HEIGHT });
}

/** A whole window that changed its colour at once would be a flash in a dark room. */
function blendTo(canvases: readonly HTMLCanvasElement[], palette: Palette): void {
  const layers = canvases.map((canvas, index) => {
    const picture = new OffscreenCanvas(WIDTH, HEIGHT);
    paintTvkLayer(picture, palette, index * SEED_STEP);
    return { context: canvas.getContext('2d'), picture };
  });
  let last = performance.now();
  const end = last + (standsStill() ? 0 : BLEND_MS);
  const step = () => {
    const now = performance.now();
    for (const { context, picture } of layers) {
      if (!context) continue;
      context.globalAlpha = now < end ? (now - last) / (end - last) : 1;
      context.drawImage(picture, 0, 0);
    }
    last = now;
    if (now < end) blendFrame = requestAnimationFrame(step);
  };
  cancelAnimationFrame(blendFrame);
  step();
}

function paintTvkLayer(canvas: OffscreenCanvas, colors: Palette, seed: number): void {
  const context = canvas.getContext('2d');
  if (!context) return;
  const colour = (index: number, opacity = 1) =>
    `rgb(${colors[index % colors.length]?.join(' ')} / ${opacity})`;
  const fill = (style: string | CanvasGradient) => {
    context.fillStyle = style;
    context.fillRect(0, 0, WIDTH, HEIGHT);
  };

  const ground = context.createLinearGradient(0, 0, WIDTH, HEIGHT);
  for (const index of [0, 1, 2]) ground.addColorStop(index / 2, colour(index));
  fill(ground);
  for (const index of SPOTS.keys()) {
    const [x, y] = SPOTS[(index + seed) % SPOTS.length] ?? SPOTS[0];
    const radius = (0.48 + (index % 3) * 0.12) * WIDTH;
    const spot = context.createRadialGradient(x * WIDTH, y * HEIGHT, 0, x * WIDTH, y * HEIGHT, radius);
    spot.addColorStop(0, colour(index + seed, 0.92));
    spot.addColorStop(0.45, colour(index + seed, 0.48));
    spot.addColorStop(1, colour(index + seed, 0));
    fill(spot);
  }
  fill('rgb(0 0 0 / 0.18)');
}
