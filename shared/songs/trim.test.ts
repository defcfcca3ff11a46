import { expect, test } from 'vitest';
import * as trim from './trim';

test.each([
  [0.1, 200, 200.1, null],
  [10.04, 70.06, 200, { start: 10, end: 70.1 }],
  [10, 10.9, 200, null],
  [1.3 - 1, 1.3, 200, null],
  [0, 70, Number.NaN, null],
  [5, 900, 200, { start: 5, end: 200 }],
  [5, Number.NaN, 200, { start: 5, end: 200 }],
])('picking %d to %d of a %d s song', (start, end, duration, saved) => {
  expect(trim.normalizeTrim(start, end, duration)).toEqual(saved);
});

test('a trim acts before its start and from its end on', () => {
  const kept = { start: 30, end: 60 };
  expect([29.7, 29.8, 59.9, 60, Number.NaN].map((at) => trim.trimAction(kept, at))).toEqual([
    'start',
    null,
    null,
    'end',
    null,
  ]);
  expect(trim.trimAction({ start: 10, end: 11.2 }, 50)).toBe(null);
  expect(trim.trimAction(null, 50)).toBe(null);
});
