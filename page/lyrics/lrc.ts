/** Lyrics as text: a line is its words, with "[1:15.50]" before them for each time that it is sung. */

import { LINE_STAMP, parseEnhancedLrcWords, type TimedWord, WORD_TAG } from '../../shared/lyrics/timed-words';
import type { LyricLine } from '../shell/records';
import { LAST_LINE_S, UNTIMED } from './line-times';

const TIMED_ROW = new RegExp(`((?:${LINE_STAMP.source}\\s*)+)(.*)`, 's');
/** "[ar:Somebody]" and "[offset:0]" tell about the file. "[Chorus: Somebody]" is for the reader. */
const FILE_TAG = /^\s*\[(?:ar|ti|al|au|by|lr|re|ve|la|id|tool|offset|length|#):.*\]\s*$/i;

export function parseLrc(lyrics: string): LyricLine[] {
  const rows = lyrics.split('\n').filter((row) => !FILE_TAG.test(row));
  return inSungOrder(rows.flatMap(linesOf).filter(({ text }) => text));
}

function linesOf(row: string): LyricLine[] {
  const [, stamps = '', , , rest = ''] = TIMED_ROW.exec(row) ?? [];
  const times = [...stamps.matchAll(LINE_STAMP)].map((stamp) => Number(stamp[1]) * 60 + Number(stamp[2]));
  const [first] = times;
  if (first === undefined) return [{ time: UNTIMED, text: row.trim() }];
  const words = parseEnhancedLrcWords(rest, first + LAST_LINE_S);
  if (!words) return times.map((time) => ({ time, text: rest.trim() }));
  const text = rest.replace(WORD_TAG, '').replace(/\s+/g, ' ').trim();
  return times.map((time) => ({ time, text, words: words.map((word) => later(word, time - first)) }));
}

function later({ text, start, end }: TimedWord, seconds: number): TimedWord {
  return { text, start: start + seconds, end: end + seconds };
}

/** A line without a time stays behind the one that it follows. */
function inSungOrder(lines: LyricLine[]): LyricLine[] {
  let last = UNTIMED;
  const placed = lines.map((line) => {
    if (line.time >= 0) last = line.time;
    return { line, at: last };
  });
  return placed.sort((a, b) => a.at - b.at).map(({ line }) => line);
}

export function lrcStamp(time: number): string {
  return `[${Math.floor(time / 60)}:${(time % 60).toFixed(2).padStart(5, '0')}]`;
}

/** The times of single words are not written. */
export function writeLrc(lines: readonly LyricLine[]): string {
  return lines.map(({ time, text }) => (time >= 0 ? lrcStamp(time) + text : text)).join('\n');
}
