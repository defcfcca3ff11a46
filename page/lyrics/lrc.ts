/** Lyrics as text: a line is its words, with "[1:15.50]" before them where it has a time. */

import { parseEnhancedLrcWords, WORD_TAG } from '../../shared/lyrics/timed-words';
import type { LyricLine } from '../shell/records';
import { LAST_LINE_S, UNTIMED } from './line-times';

const TIMED_LINE = /\[(\d+):(\d+(?:\.\d+)?)\](.*)/s;

export function parseLrc(lyrics: string): LyricLine[] {
  return lyrics
    .split('\n')
    .map(parseLine)
    .filter(({ text }) => text);
}

function parseLine(row: string): LyricLine {
  const [, minutes, seconds, rest] = TIMED_LINE.exec(row) ?? [];
  if (rest === undefined) return { time: UNTIMED, text: row.trim() };
  const time = Number(minutes) * 60 + Number(seconds);
  const text = rest.trim();
  const words = parseEnhancedLrcWords(text, time + LAST_LINE_S);
  if (!words?.length) return { time, text };
  return { time, text: text.replace(WORD_TAG, '').replace(/\s+/g, ' ').trim(), words };
}

export function lrcStamp(time: number): string {
  return `[${Math.floor(time / 60)}:${(time % 60).toFixed(2).padStart(5, '0')}]`;
}

/** The times of single words are not written. */
export function writeLrc(lines: readonly LyricLine[]): string {
  return lines.map(({ time, text }) => (time >= 0 ? lrcStamp(time) + text : text)).join('\n');
}
