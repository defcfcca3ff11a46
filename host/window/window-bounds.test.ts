import { expect, test } from 'vitest';
import type { Rect } from '../../shared/bridge/records';
import { boundsToSave, openingBounds, type WorkAreas } from './window-bounds';

const rect = (x: number, y: number, width: number, height: number): Rect => ({ x, y, width, height });
const primary = rect(0, 0, 1920, 1040);
const second = rect(1920, 0, 2560, 1400);
const areas: WorkAreas = { primary, matching: ({ x }) => (x >= 1920 ? second : primary) };

test.each<[string, unknown, Rect]>([
  ['nothing saved', null, rect(173, 73, 1574, 894)],
  ['as it was left', rect(50, 60, 800, 700), rect(50, 60, 800, 700)],
  ['on a second display, larger than the first', rect(2000, 10, 2400, 1300), rect(2000, 10, 2400, 1300)],
  ['beyond every display', rect(9000, -500, 800, 700), rect(3680, 0, 800, 700)],
  ['larger than the screen', rect(0, 0, 5000, 5000), rect(0, 0, 1920, 1040)],
  ['smaller than a window may be', rect(10, 10, 5, 5), rect(10, 10, 360, 500)],
  ['a size that is no number', { ...rect(5, 5, 800, 700), width: 'wide' }, rect(780, 270, 360, 500)],
  ['a size without a place', { width: 1900, height: 500 }, rect(20, 73, 1900, 500)],
  ['fractions', rect(10.4, 20.6, 800.2, 700.5), rect(10, 21, 800, 701)],
])('opens the window: %s', (_, saved, expected) => {
  expect(openingBounds(areas, saved as Partial<Rect> | null)).toEqual(expected);
});

test('keeps the rectangle it was opened at while the window is reported close to it', () => {
  const asked = rect(100, 100, 800, 600);
  expect(boundsToSave(rect(98, 104, 802, 598), asked)).toBe(asked);
  expect(boundsToSave(rect(100, 100, 805, 600), asked)).toEqual(rect(100, 100, 805, 600));
  expect(boundsToSave(primary, null)).toBe(primary);
});
