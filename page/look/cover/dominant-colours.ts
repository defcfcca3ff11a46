/** The two colours that a cover has most of, for the glows behind pages. */

import { capMap } from '../../shell/base';
import { readPixels } from './picture';

type Colours = readonly [string, string];

const WITHOUT_COVER: Colours = ['rgb(80, 80, 120)', 'rgb(120, 80, 100)'];
const UNREADABLE: Colours = ['rgb(80, 100, 140)', 'rgb(140, 80, 100)'];
const SAMPLE_SIDE = 32;
const COARSE_STEP = 32;
const DARKEST = 30;
const BRIGHTEST = 230;
const MAX_KEPT = 300;

const dominantColorsCache = new Map<string, Promise<Colours>>();

/** Never fails: a cover that can't be read has two muted colours. */
export function getCoverDominantColors(address: string): Promise<Colours> {
  if (!address) return Promise.resolve(WITHOUT_COVER);
  const colours = dominantColorsCache.get(address) ?? readColours(address);
  dominantColorsCache.set(address, colours);
  capMap(dominantColorsCache, MAX_KEPT);
  return colours;
}

/** A cover that fails gets its next chance with the next request. */
async function readColours(address: string): Promise<Colours> {
  try {
    return mostFrequent(await readPixels(address, SAMPLE_SIDE));
  } catch {
    dominantColorsCache.delete(address);
    return UNREADABLE;
  }
}

export function mostFrequent(pixels: Uint8ClampedArray): Colours {
  const counts = new Map<string, number>();
  for (let at = 0; at < pixels.length; at += 4) {
    const [red = 0, green = 0, blue = 0] = pixels.subarray(at, at + 3);
    const brightness = (299 * red + 587 * green + 114 * blue) / 1000;
    if (brightness < DARKEST || brightness > BRIGHTEST) continue;
    const coarse = [red, green, blue].map((value) => Math.round(value / COARSE_STEP) * COARSE_STEP);
    const colour = `rgb(${coarse.join(',')})`;
    counts.set(colour, (counts.get(colour) ?? 0) + 1);
  }
  const [first, second] = [...counts].sort((a, b) => b[1] - a[1]).map(([colour]) => colour);
  return first ? [first, second ?? first] : UNREADABLE;
}
