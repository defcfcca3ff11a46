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

test.each([
  [189.9, 200, 1, null],
  [190, 200, 1, 'prepare'],
  [188, 200, 1.5, 'prepare'],
  [194, 200, 1, 'start'],
  [200, 200, 1, null],
  [11, 12, 1, null],
])('crossfade of 6 s at %d of %d, rate %d', (position, end, rate, step) => {
  expect(trim.crossfadeStep(position, end, 6, rate)).toBe(step);
});

test('the end fade lasts as long as the song still sounds', () => {
  expect(trim.endFadeSeconds(195, 200, 6, 2)).toBe(2.5);
  expect(trim.endFadeSeconds(195, 200, 6, 0)).toBe(5);
  expect(trim.endFadeSeconds(193.9, 200, 6, 1)).toBe(0);
  expect(trim.endFadeSeconds(11, 12, 6, 1)).toBe(0);
});

test('both songs together keep their power', () => {
  for (const progress of [0, 0.3, 0.5, 1, 2, Number.NaN]) {
    expect(trim.fadeOutGain(progress) ** 2 + trim.fadeInGain(progress) ** 2).toBeCloseTo(1);
  }
  expect(trim.fadeOutGain(2)).toBeCloseTo(0);
});

test.each([
  [65.3, '1:05.3'],
  [59.99, '0:59.9'],
  [-4, '0:00.0'],
  [Number.NaN, '0:00.0'],
])('%d s reads %s', (seconds, text) => expect(trim.formatPreciseTime(seconds)).toBe(text));

test('waveform bars', () => {
  const few = trim.wavePeaks([0.5, -1, 0.25], 6);
  expect(few).toEqual([0.5, 1, 0.25, 0.12, 0.12, 0.12]);
  expect(trim.wavePeaks([0, 0, 0], 3)).toEqual([0.12, 0.12, 0.12]);
  expect(trim.wavePeaks(null, 2)).toEqual([0.3, 0.3]);

  const placeholder = trim.placeholderPeaks('youtube:abc', 84);
  expect(placeholder).toEqual(trim.placeholderPeaks('youtube:abc', 84));
  expect(placeholder).not.toEqual(trim.placeholderPeaks('youtube:abd', 84));
  expect(Math.min(...placeholder)).toBeGreaterThanOrEqual(0.12);
  expect(Math.max(...placeholder)).toBeLessThanOrEqual(0.96);
});
