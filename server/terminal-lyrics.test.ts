import { stripVTControlCharacters } from 'node:util';
import { expect, test } from 'vitest';
import { drawWord, loadBigLetters, sungWord } from './terminal-lyrics';

const size = { width: 80, height: 24 };

test.each([
  ['sea', 6],
  ['everything', 6],
  ['breathtaking', 5],
  ['unforgettables', 4],
  ['misunderstandings', 1],
])('“%s” fits in the middle of 80 columns, %i lines high', async (word, height) => {
  const drawn = stripVTControlCharacters(drawWord(word, size, await loadBigLetters()));
  const lines = drawn.split('\n').filter(Boolean);
  expect(lines).toHaveLength(height);
  const left = Math.min(...lines.map((line) => line.search(/\S/)));
  const right = 80 - Math.max(...lines.map((line) => line.trimEnd().length));
  expect(right).toBeGreaterThanOrEqual(0);
  expect(Math.abs(left - right)).toBeLessThan(4);
});

test('a word from outside can’t steer the terminal', () => {
  const drawn = drawWord('\x1b]0;x\x07ni\x9bght\r\n', size, (word) => [word]);
  expect(drawn).toBe(`\x1b[2J\x1b[H${'\n'.repeat(11)}${' '.repeat(36)}\x1b[1;36m0XNIGHT\x1b[0m\n`);
});

test('other scripts come in plain letters, and so does everything without the big ones', () => {
  const none = () => [];
  expect(drawWord('«Ночь»,', size, none)).toBe(
    `\x1b[2J\x1b[H${'\n'.repeat(11)}${' '.repeat(38)}\x1b[1;97mночь\x1b[0m\n`,
  );
  expect(drawWord('night', size, none)).toContain(`${' '.repeat(37)}\x1b[1;36mNIGHT\x1b[0m`);
  expect(drawWord('(...)', size, none)).toBe('');
});

test.each([
  ['data: {"isPlaying":true,"word":"sea","lineIndex":4}', '4--1-sea'],
  ['data: {"isPlaying":false,"word":"sea"}', undefined],
  ['data: {"isPlaying":true,"word":" "}', undefined],
  ['data: {}', undefined],
  ['data: null', undefined],
  ['data: {"isPl', undefined],
  [': ping', undefined],
])('the event %s', (event, key) => {
  expect(sungWord(event)?.key).toBe(key);
});
