import { expect, test } from 'vitest';
import { alignWordTimings } from './align-words';
import { isRtlText, lineSimilarity } from './line-text';
import { parseEnhancedLrcWords, type TimedWord, timedProgress, timedWords } from './timed-words';

/** A line whose words take a second each. */
function sung(start: number, text: string) {
  const words = text.split(' ').map((text, n) => ({ text, start: start + n, end: start + n + 1 }));
  return { start, end: start + words.length, text, words };
}

const told = (words?: TimedWord[] | null) =>
  words?.map(({ text, start, end }) => `${text} ${start}-${end}`).join(', ');

test.each([
  ['its own spelling', "Singin', OH", sung(10, 'singing oh'), "Singin', 10-11, OH 11-12"],
  ['characters', '夜路。', sung(10, '夜 路'), '夜 10-11, 路 11-12'],
  ['a missing word in the gap', 'a b x d', sung(10, 'a b c d'), 'a 10-11, b 11-12, x 12-13, d 13-14'],
  ['a missing last word', 'a b c x', sung(10, 'a b c'), 'a 10-11, b 11-12, c 12-13, x 13-13.6'],
  ['a missing first word', 'x b c d', sung(11, 'b c d'), 'x 10-11, b 11-12, c 12-13, d 13-14'],
  ['a constant offset removed', 'a b', sung(11, 'a b'), 'a 10-11, b 11-12'],
  ['a small offset kept', 'a b', sung(10.2, 'a b'), 'a 10.2-11.2, b 11.2-12.2'],
  ['nothing from another verse', 'a b', sung(40, 'a b'), undefined],
])('a shown line gets word times: %s', (_, text, line, expected) => {
  expect(told(alignWordTimings([{ time: 10, text }], [line])?.[0])).toBe(expected);
});

test('a repeated line gets its own times, and too few found lines spoil all', () => {
  const lines = ['a b', '', 'a b', 'x y'].map((text, n) => ({ time: 10 + n, text }));
  const source = [sung(10, 'a b a b')];
  expect(alignWordTimings(lines, source)?.map(told)).toEqual([
    'a 10-11, b 11-12',
    undefined,
    'a 12-13, b 13-14',
    undefined,
  ]);
  expect(alignWordTimings([...lines, { time: 20, text: 'z' }], source)).toBeNull();
});

test.each([
  ['x <01:01.5> a b <01:02>c', 64, 'a 61.5-62, b 61.5-62, c 62-64'],
  ['<00:05.00>a', 5, 'a 5-5.5'],
  ['<00:05.00>a <00:06.00>', 9, 'a 5-6'],
  ['no tags', 9, undefined],
])('the word tags of "%s" are read', (line, end, expected) => {
  expect(told(parseEnhancedLrcWords(line, end))).toBe(expected);
});

test('a line shows its own words where the counts agree, and fills by their lengths', () => {
  const { words } = sung(10, 'a bcd');
  expect(told(timedWords('<i>One</i> two', words))).toBe('One 10-11, two 11-12');
  expect(timedWords('One', words)).toEqual(words);
  expect([9, 11, 11.5, 13].map((t) => timedProgress(words, t))).toEqual([0, 0.25, 0.625, 1]);
  expect([timedWords('One', []), timedProgress(undefined, 1)]).toEqual([null, null]);
});

test.each([
  ['Café, noir!', 'cafenoir', 1],
  ['', '…', 1],
  ['', 'a', 0],
  ['low water', 'low', 3 / 8],
  ['the fery lihgts', 'the ferry lights', 12 / 14],
])('"%s" and "%s" are alike by %d', (a, b, share) => {
  expect(lineSimilarity(a, b)).toBe(share);
});

test('the first letter tells the direction', () => {
  expect(['12, <b>שלום</b>', '(مرحبا) you', 'oh مرحبا', '1, 2', ''].map(isRtlText)).toEqual([
    true,
    true,
    false,
    false,
    false,
  ]);
});
