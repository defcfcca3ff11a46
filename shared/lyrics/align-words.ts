import { listOf, type Maybe } from '../library/list-of';
import { CJK, simple, spacedWords } from './line-text';
import type { TimedWord, WordTimedLine } from './timed-words';

/** How far, in seconds, two sources may disagree about when a word is sung. */
const SLACK = 2.5;

interface ShownLine {
  /** Negative for a line without a time. */
  time: number;
  text: string;
}

interface MatchedLine {
  index: number;
  time: number;
  /** When the following line begins. */
  next: number;
  tokens: string[];
  hits: (TimedWord | undefined)[];
}

/**
 * Lays another source's word times onto the shown lines, which keep their spelling and their line breaks. A
 * line that isn't found there stays without words; null where too few are found to trust the rest.
 */
export function alignWordTimings(
  lines: readonly ShownLine[],
  wordLines: Maybe<readonly WordTimedLine[]>,
): (TimedWord[] | undefined)[] | null {
  const shown = lines.flatMap(({ time, text }, index) => (text && time >= 0 ? [{ index, time, text }] : []));
  const pool = listOf(wordLines)
    .flatMap(({ words }) => words)
    .map((word) => ({ ...word, text: simple(word.text) }))
    .filter(({ text }) => text);
  const matched = matchLines(shown, pool);
  if (!matched.length || matched.length / shown.length < 0.6) return null;

  const shift = constantOffset(matched);
  const aligned: (TimedWord[] | undefined)[] = lines.map(() => undefined);
  for (const line of matched) aligned[line.index] = timeWords(line, shift);
  return aligned;
}

function matchLines(shown: (ShownLine & { index: number })[], pool: TimedWord[]): MatchedLine[] {
  const startOf = (place: number) => pool[place]?.start ?? Number.POSITIVE_INFINITY;
  const matched: MatchedLine[] = [];
  let cursor = 0;
  for (const [place, { index, time, text }] of shown.entries()) {
    const tokens = lineTokens(text);
    if (!tokens.length) continue;
    const next = shown[place + 1]?.time ?? time + 8;
    while (startOf(cursor) < time - SLACK) cursor++;

    let searched = cursor;
    const hits = tokens.map(simple).map((token) => {
      for (let at = searched; startOf(at) <= next + SLACK; at++) {
        if (!sameWord(token, pool[at]?.text ?? '')) continue;
        searched = at + 1;
        return pool[at];
      }
      return undefined;
    });
    if (hits.filter(Boolean).length / tokens.length < 0.7) continue;
    cursor = searched;
    matched.push({ index, time, next, tokens, hits });
  }
  return matched;
}

function lineTokens(text: string): string[] {
  return spacedWords(text).flatMap((word) => (CJK.test(word) ? [...word].filter(simple) : [word]));
}

/** "Singin" is "singing". */
function sameWord(a: string, b: string): boolean {
  return a === b || (a.length >= 4 && b.length >= 4 && (a.startsWith(b) || b.startsWith(a)));
}

/** Two releases of a song often differ by some silence at the start. */
function constantOffset(matched: MatchedLine[]): number {
  const gaps = matched.flatMap(({ time, hits: [first] }) => (first ? [time - first.start] : []));
  const median = gaps.sort((a, b) => a - b)[Math.floor(gaps.length / 2)] ?? 0;
  return Math.abs(median) > 0.25 ? median : 0;
}

function timeWords({ time, next, tokens, hits }: MatchedLine, shift: number): TimedWord[] {
  const words: TimedWord[] = [];
  /** Spreads the words that had no hit evenly, up to the token at `place`. */
  const fillUpTo = (place: number, nextStart?: number) => {
    const run = tokens.slice(words.length, place);
    const from = words.at(-1)?.end ?? Math.min(time, nextStart ?? time);
    const to = nextStart ?? Math.max(from + 0.3 * run.length, Math.min(next, from + 0.6 * run.length));
    const step = Math.max(0, to - from) / run.length;
    words.push(...run.map((text, k) => ({ text, start: from + k * step, end: from + (k + 1) * step })));
  };
  for (const [place, text] of tokens.entries()) {
    const hit = hits[place];
    if (!hit) continue;
    fillUpTo(place, hit.start + shift);
    words.push({ text, start: hit.start + shift, end: hit.end + shift });
  }
  fillUpTo(tokens.length);
  return words.map(({ text, start, end }) => ({ text, start: rounded(start), end: rounded(end) }));
}

function rounded(seconds: number): number {
  return Math.round(seconds * 1000) / 1000;
}
