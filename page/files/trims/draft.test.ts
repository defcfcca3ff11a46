import { expect, test } from 'vitest';
import { draftOf, type Edge, timeAfterKey, withEdgeAt, withLength } from './draft';

test('a saved trim is fitted into the song as it is known now', () => {
  expect(draftOf(null, 100)).toEqual({ start: 0, end: 100, dur: 100 });
  expect(draftOf({ start: 5, end: 200 }, 100)).toEqual({ start: 5, end: 100, dur: 100 });
  expect(draftOf({ start: 150, end: 200 }, 100)).toEqual({ start: 100, end: 100, dur: 100 });
});

test('a pick begun before the length was known keeps what was moved, and an untouched end is the song’s', () => {
  const draft = draftOf(null, 180);
  expect(withLength(withEdgeAt(draft, 'start', 20), 362)).toEqual({ start: 20, end: 362, dur: 362 });
  expect(withLength(withEdgeAt(draft, 'end', 60), 362)).toEqual({ start: 0, end: 60, dur: 362 });
  expect(withLength(draft, 180), 'a pick that nobody has touched').toBe(draft);
});

test.each<[Edge, string, boolean, number]>([
  ['start', 'ArrowRight', false, 6],
  ['start', 'ArrowLeft', false, 5],
  ['start', 'ArrowLeft', true, 5.3],
  ['start', 'PageDown', false, 0],
  ['start', 'End', false, 19],
  ['end', 'PageUp', false, 30],
  ['end', 'Home', false, 6.4],
  ['end', 'End', false, 100.04],
  ['end', 'Tab', false, 20],
])('the %s of 5.4 to 20 after %s (Shift: %s) is %d', (edge, key, shiftKey, expected) => {
  const draft = { start: 5.4, end: 20, dur: 100.04 };
  const time = timeAfterKey(draft[edge], { key, shiftKey }) ?? draft[edge];
  expect(withEdgeAt(draft, edge, time)).toEqual({ ...draft, [edge]: expected });
});
