import { expect, test } from 'vitest';
import { parseTimeInputToSeconds } from './time-input';

test.each([
  ['90', 90],
  [' 12.5 ', 12.5],
  ['1:75', 135],
  ['1 : 02 : 03.5', 3723.5],
  ['', undefined],
  ['.5', undefined],
  ['5.', undefined],
  ['-3', undefined],
  ['1:-2', undefined],
  [':30', undefined],
  ['1:2:3:4', undefined],
])('"%s" typed', (text, seconds) => {
  expect(parseTimeInputToSeconds(text)).toBe(seconds);
});
