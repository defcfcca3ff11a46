import { expect, test, vi } from 'vitest';
import { type Rgb, rgbToHsl } from '../../look/colours/colour';
import { readPixels } from '../../look/cover/picture';
import { extractCoverPalette } from './cover-palette';

vi.mock('../../look/cover/picture', () => ({ readPixels: vi.fn() }));

/** A cover of equal stripes. */
function serve(...stripes: Rgb[]): void {
  const pixels = Array.from(
    { length: 1600 },
    (_, at) => stripes[Math.floor((at * stripes.length) / 1600)] ?? [],
  );
  vi.mocked(readPixels).mockResolvedValueOnce(new Uint8ClampedArray(pixels.flatMap((rgb) => [...rgb, 255])));
}

const hslOf = async (cover: string) => (await extractCoverPalette(cover)).map((rgb) => rgbToHsl(...rgb));

test('one strong colour gives shades of it, none too light for white words', async () => {
  serve([255, 0, 0]);
  const colours = await hslOf('red');
  expect(colours.map(([, , lightness]) => lightness)).toEqual([50, 40, 56, 40, 56, 40, 56, 40, 56, 40]);
  expect(colours.every(([hue, saturation]) => hue === 0 && saturation === 88)).toBe(true);
});

test('the strongest colour leads, and hues on both sides of red count as one', async () => {
  serve([60, 90, 160], [255, 0, 4], [255, 4, 0], [250, 250, 250]);
  const hues = (await hslOf('stripes')).map(([hue]) => hue);
  expect(hues.slice(0, 4)).toEqual([359, 222, 359, 222]);
});

test('a cover in black and white gives greys', async () => {
  serve([0, 0, 0], [255, 255, 255], [128, 128, 128]);
  const palette = await extractCoverPalette('grey');
  expect([palette[0], palette[9]]).toEqual([
    [18, 18, 21],
    [70, 70, 73],
  ]);
});

test('a cover that failed is dark, and asked for again; one that was read is not', async () => {
  vi.mocked(readPixels).mockRejectedValueOnce(new Error('offline'));
  expect(await extractCoverPalette('blue')).toEqual(await extractCoverPalette(''));
  serve([0, 0, 255]);
  expect((await hslOf('blue'))[0]).toEqual([240, 88, 50]);
  expect((await hslOf('blue'))[0]).toEqual([240, 88, 50]);
});
