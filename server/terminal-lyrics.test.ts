import { expect, test, vi } from 'vitest';
import { type BigLetters, drawWord, sungWord } from './terminal-lyrics';

const size = { width: 80, height: 24 };

test.each([
  ['8 letters', 'mountain', 'block'],
  ['10 letters', 'everything', '3d'],
  ['12 letters', 'breathtaking', 'simpleBlock'],
  ['17 letters', 'misunderstandings', 'console'],
])('a word of %s fits in 80 columns', (_, word, font) => {
  const letters = vi.fn<BigLetters>(() => ['', '  ', '\x1b[36m▄▀\x1b[39m', '▀▄']);
  const drawn = drawWord(word, size, letters);
  expect(letters).toHaveBeenCalledWith(word.toUpperCase(), font, 80);
  expect(drawn).toBe(`\x1b[2J\x1b[H${'\n'.repeat(11)}\x1b[36m▄▀\x1b[39m\n▀▄\n`);
});

test('a word from outside can’t steer the terminal', () => {
  const drawn = drawWord('\x1b]0;x\x07ni\x9bght\r\n', size, (word) => [word]);
  expect(drawn).toBe(`\x1b[2J\x1b[H${'\n'.repeat(11)}0XNIGHT\n`);
});

test('other scripts come in plain letters, and so does everything without the big ones', () => {
  const none = () => [];
  expect(drawWord('«Ночь»,', size, none)).toBe(
    `\x1b[2J\x1b[H${'\n'.repeat(11)}${' '.repeat(38)}\x1b[1;97mночь\x1b[0m\n`,
  );
  const broken = () => {
    throw new Error('no fonts');
  };
  expect(drawWord('night', size, broken)).toContain(`${' '.repeat(37)}\x1b[1;36mNIGHT\x1b[0m`);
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
