/** The colour that sweeps through the line as it is sung. */

import { withoutTags } from '../../../shared/lyrics/line-text';
import { timedProgress } from '../../../shared/lyrics/timed-words';
import type { Sung } from '../line-times';
import { lineTimedWords } from './words';

const PAUSE = /[\s\p{P}]/u;
const SYLLABLE = /[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}\p{sc=Hangul}\p{M}]/u;
const VOWEL = /[аеёиоуыэюяєіїўѣѵѫѧѩѭæøœı]/;
/** Singers draw out the end of a line. */
const OUTRO_FROM = 0.8;
const OUTRO_WEIGHT = 1.6;

/** The weight of all characters before each one, and last of the whole line. */
let gradientLineCache = { text: '', sums: [0] };

function getCharBaseWeight(char: string): number {
  if (PAUSE.test(char)) return 0.4;
  const lower = char.toLowerCase();
  return SYLLABLE.test(char) || VOWEL.test(lower) || /^[aeiouy]/.test(lower.normalize('NFD')) ? 3 : 1;
}

function weightSums(text: string): number[] {
  if (gradientLineCache.text === text) return gradientLineCache.sums;
  const chars = [...withoutTags(text).trim()];
  const outro = Math.floor(chars.length * OUTRO_FROM);
  const sums = [0];
  chars.forEach((char, index) => {
    sums.push((sums[index] ?? 0) + getCharBaseWeight(char) * (index >= outro ? OUTRO_WEIGHT : 1));
  });
  gradientLineCache = { text, sums };
  return sums;
}

/** From 0 to 1: by the words' own times, else as long as each character is likely to be held. */
export function sweptShare({ line, time, progress }: Sung): number {
  const timed = timedProgress(lineTimedWords(line), time);
  if (timed !== null) return timed;
  const sums = weightSums(line.text);
  const weight = progress * (sums.at(-1) ?? 0);
  const index = sums.findLastIndex((sum) => sum <= weight);
  const [from = 0, to] = sums.slice(index, index + 2);
  return to === undefined ? progress : (index + (weight - from) / (to - from)) / (sums.length - 1);
}

export function updateActiveGradient(fill: HTMLElement, sung: Sung): void {
  const share = sweptShare(sung).toFixed(4);
  if (fill.style.getPropertyValue('--k') !== share) fill.style.setProperty('--k', share);
}
