// @vitest-environment happy-dom

import { afterEach, expect, test, vi } from 'vitest';
import { hexToRgb, hslToHex } from '../colours/colour';
import { analyzeCover, analyzePixels, lookOfCover } from './cover-analysis';
import { readPixels } from './picture';

vi.mock('./picture', () => ({ readPixels: vi.fn() }));
afterEach(() => vi.clearAllMocks());

const SIDE = 48;

/** A cover of upright stripes, as wide as their share of it. */
function cover(...stripes: [colour: string, share: number][]): Uint8ClampedArray {
  const row = stripes.flatMap(([colour, share]) =>
    Array(Math.round(share * SIDE)).fill([...hexToRgb(colour), 255]),
  );
  return Uint8ClampedArray.from(Array(SIDE).fill(row.flat()).flat());
}

test('the strongest colour leads, the strongest one that differs follows', () => {
  const analysis = analyzePixels(cover(['#e04020', 0.5], ['#e0a020', 0.25], ['#2040c0', 0.25]));
  expect(analysis).toMatchObject({
    accent: '#e04020',
    accent2: '#2040c0',
    areas: { light: '#e0a020', dark: '#2040c0' },
  });
});

test('without a second colour the first one is turned', () => {
  const red = hslToHex(0, 80, 50);
  expect(analyzePixels(cover([red, 0.5], [hslToHex(45, 80, 50), 0.5])).accent2).toBe(hslToHex(40, 80, 50));
});

test('greys have no colour but their own', () => {
  expect(analyzePixels(cover(['#404040', 0.5], ['#808080', 0.5]))).toMatchObject({
    accent: '#606060',
    accent2: '#616161',
    saturation: 0,
  });
});

test.each([
  [
    { luminance: 0.2, saturation: 0.5 },
    { mode: 'dark', intensity: 45, brightness: 47 },
  ],
  [
    { luminance: 0.58, saturation: 0.1 },
    { mode: 'dark', intensity: 20, brightness: 60 },
  ],
  [
    { luminance: 0.8, saturation: 1 },
    { mode: 'light', intensity: 85, brightness: 65 },
  ],
])('a cover of %j makes the page %j', (measures, look) => {
  const areas = { light: '#ffffff', dark: '#000000' };
  expect(lookOfCover({ accent: '', accent2: '', areas, ...measures })).toEqual(look);
});

test('a cover is read once, however many ask; one that failed is tried again', async () => {
  const read = vi.mocked(readPixels);
  read.mockRejectedValueOnce(new Error('gone')).mockResolvedValue(cover(['#e04020', 1]));
  expect((await analyzeCover('a')).accent).toBe('#6750A4');
  expect((await Promise.all([analyzeCover('a'), analyzeCover('a')])).map(({ accent }) => accent)).toEqual([
    '#e04020',
    '#e04020',
  ]);
  expect(read).toHaveBeenCalledTimes(2);

  // The fifty covers used last are remembered.
  for (let other = 0; other < 49; other++) await analyzeCover(`other ${other}`);
  await analyzeCover('a');
  expect(read).toHaveBeenCalledTimes(51);
  await analyzeCover('one more');
  await analyzeCover('a');
  expect(read).toHaveBeenCalledTimes(52);
  await analyzeCover('other 0');
  expect(read).toHaveBeenCalledTimes(53);
});
