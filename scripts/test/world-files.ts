import { mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { posix, sep } from 'node:path';
import type { Outcome } from './steps';

const TIMES = '.cache/test-times.json';
/** What a file that has never run is guessed to take. */
const BYTES_A_SECOND = { application: 150, other: 600 };

/** The test files that need a pretend internet, the longest first, so that none is left to run alone at the end. */
export function worldFiles(): string[] {
  const times = readTimes();
  const secondsOf = (file: string) =>
    times[file] ??
    statSync(file).size / BYTES_A_SECOND[file.startsWith('tests/app/') ? 'application' : 'other'];
  return readdirSync('tests', { recursive: true, encoding: 'utf8' })
    .filter((file) => file.endsWith('.test.ts'))
    .map((file) => posix.join('tests', ...file.split(sep)))
    .sort((a, b) => secondsOf(b) - secondsOf(a));
}

export function rememberTimes(outcomes: Outcome[]): void {
  mkdirSync('.cache', { recursive: true });
  writeFileSync(TIMES, JSON.stringify(Object.fromEntries(outcomes.map((one) => [one.name, one.seconds]))));
}

function readTimes(): Record<string, number> {
  try {
    return JSON.parse(readFileSync(TIMES, 'utf8')) as Record<string, number>;
  } catch {
    return {};
  }
}
