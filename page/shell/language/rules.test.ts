import { expect, test } from 'vitest';
import { isRtl, keepSpace, normLang, numbered, pick, translatable } from './rules';

test('only words are worth translating', () => {
  const words = ['Import from Spotify', '{0} tracks', 'Up next', 'Ok', 'Тема'];
  const others =
    `Spotify|v2.1.0-beta|HQ|Ctrl+K|⌘ + K|3:45|120 BPM|-14 LUFS|{0} ms|me@example.org|www.example.org|
    see https://example.org|notes.txt|E|{0} / {1}|${'long '.repeat(101)}`.split('|');
  expect([...words, ...others].filter(translatable)).toEqual(words);
});

test('the first ten numbers become slots', () => {
  expect(numbered('1,234.5 plays in 3:45')).toEqual({
    template: '{0} plays in {1}',
    numbers: ['1,234.5', '3:45'],
  });
  expect(numbered('1 2 3 4 5 6 7 8 9 10 11 12')?.template).toMatch(/\{9\} 11 12$/);
  expect([numbered('no number'), numbered('{0} of 3')]).toEqual([null, null]);
});

test.each([
  ['{ 1 }  von {0} ', '{1} von {0}'],
  ['{0} von', null],
  ['{0} {0} von {1}', null],
  ['{0} von {1} {2}', null],
  [`{0} {1} ${'und '.repeat(30)}`, null],
  [7, null],
])('"%s" as the translation of "{0} of {1}"', (answer, accepted) => {
  expect(pick('{0} of {1}', answer)).toBe(accepted);
});

test('codes and blanks', () => {
  expect(['zh-CN', 'mni-Mtei', 'FR', '../x', ''].map(normLang)).toEqual([
    'zh-CN',
    'mni-Mtei',
    'en',
    'en',
    'en',
  ]);
  expect(['ar', 'fa-AF', 'fr'].map(isRtl)).toEqual([true, true, false]);
  expect([keepSpace('\n Play ', 'Lire'), keepSpace(' ', 'x')]).toEqual(['\n Lire ', ' x']);
});
