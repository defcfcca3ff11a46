import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { LINES_PER_SECOND } from '../../shared/anime/lines';
import { LineReader } from './site-talk';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test.each([
  ['ours:{"k":"t"}', { k: 't' }],
  ['x ours:{"k":"t"}', null],
  ['ours:null', null],
  ['ours:["t"]', null],
  ['ours:{"k"', null],
  [`ours:{"k":"${'t'.repeat(1500)}"}`, null],
])('of the line %.20s it reads %j', (line, record) => {
  expect(new LineReader().read(line, 'ours:')).toEqual(record);
});

test('a site that floods its console is heard a little, and again a second later', () => {
  const lines = new LineReader();
  const flood = (line: string) =>
    Array.from({ length: 10_000 }, () => lines.read(line, 'ours:')).filter(Boolean);
  expect(flood('what sites say')).toEqual([]);
  expect(flood('ours:{}')).toHaveLength(LINES_PER_SECOND);
  vi.advanceTimersByTime(1000);
  expect(flood('ours:{}')).toHaveLength(LINES_PER_SECOND);
});
