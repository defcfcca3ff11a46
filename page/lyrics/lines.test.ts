// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import type { LyricLine } from '../shell/records';
import { state } from '../shell/state';
import { make } from '../shell/widgets/make';
import { sungAt } from './line-times';
import { parseLrc, writeLrc } from './lrc';
import { sweptShare } from './view/gradient';
import { lyricWordSpans, markSungWord } from './view/words';

test.each<[string, LyricLine[]]>([
  ['[00:09.50] Low water \r\n\r\n[00:12.00]\n', [{ time: 9.5, text: 'Low water' }]],
  ['said [1:75.5]late', [{ time: 135.5, text: 'late' }]],
  ['[0:10] now [0:20]', [{ time: 10, text: 'now [0:20]' }]],
  [
    '[ar:Somebody]\n[offset:0]\r\n[Chorus: Somebody]\n[0:20] two\n(aside)\n[0:10][0:30]odd',
    [
      { time: -1, text: '[Chorus: Somebody]' },
      { time: 10, text: 'odd' },
      { time: 20, text: 'two' },
      { time: -1, text: '(aside)' },
      { time: 30, text: 'odd' },
    ],
  ],
  [
    '[0:01][0:09] <0:01>Low',
    [1, 9].map((time) => ({ time, text: 'Low', words: [{ text: 'Low', start: time, end: time + 4 }] })),
  ],
  ['[0:01]<0:01><0:02>', [{ time: 1, text: '<0:01><0:02>' }]],
  [
    '[0:01]<0:01>Low  <0:02> water',
    [
      {
        time: 1,
        text: 'Low water',
        words: [
          { text: 'Low', start: 1, end: 2 },
          { text: 'water', start: 2, end: 5 },
        ],
      },
    ],
  ],
])('%j is read', (lyrics, lines) => {
  expect(parseLrc(lyrics)).toEqual(lines);
});

test('written lines are read back at their times', () => {
  const text = writeLrc([5, -1, 59.996, 75.5].map((time) => ({ time, text: 'la' })));
  expect(text).toBe('[0:05.00]la\nla\n[0:60.00]la\n[1:15.50]la');
  expect(parseLrc(text).map(({ time }) => time)).toEqual([5, -1, 60, 75.5]);
});

function show(lyrics: string, isCustom = false): void {
  state.syncedLyrics = parseLrc(lyrics);
  state.isCustomLyrics = isCustom;
}

test.each([
  { position: 9.9, isCustom: false, index: undefined },
  { position: 9.999999, isCustom: false, index: 0 },
  { position: 19.9, isCustom: false, index: 0 },
  { position: 500, isCustom: false, index: 2 },
  { position: 9.7, isCustom: true, index: undefined },
  { position: 9.75, isCustom: true, index: 0 },
  { position: 19.75, isCustom: true, index: 2 },
])('at $position s (own: $isCustom) line $index is sung', ({ position, isCustom, index }) => {
  show('[0:10]one\nuntimed\n[0:20]two', isCustom);
  expect(sungAt(position)?.index).toBe(index);
});

test.each([
  ['[0:00]la la', 1, 0.3033],
  ['[0:00]la la', 2, 0.74],
  ['[0:00]la la', 3, 0.89375],
  ['[0:00]la la', 9, 1],
  ['[0:00]<b>', 1, 0.25],
  ['[0:00]<0:00>la <0:03>la', 1.5, 0.25],
])('the sweep through %j after %d s', (lyrics, position, share) => {
  show(lyrics);
  const sung = sungAt(position);
  expect(sung && sweptShare(sung)).toBeCloseTo(share, 3);
});

test.each([
  ['[0:00]one two three four', 2.5, 'one two three four', 'three'],
  ['[0:00]<0:00>one <0:03>two', 2.5, 'one two', 'one'],
  ['[0:00]夜 道 & road', 0, '夜道 & road', '夜'],
])('%j word by word, after %d s', (lyrics, position, text, word) => {
  show(lyrics);
  const sung = sungAt(position);
  if (!sung) throw new Error('No line is sung');
  const line = make('div', '', ...lyricWordSpans(sung.line));
  markSungWord(line, sung);
  expect([line.textContent, line.querySelector('.active-word')?.textContent]).toEqual([text, word]);
});
