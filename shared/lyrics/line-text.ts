import type { Maybe } from '../library/list-of';

/** Kana, Han and Hangul: written without spaces, and sung character by character. */
export const CJK = /[\u3040-\u30FF\u3400-\u4DBF\u4E00-\u9FFF\uAC00-\uD7AF]/;

const RIGHT_TO_LEFT = /[\u0590-\u08FF\uFB1D-\uFDFF\uFE70-\uFEFF]/;

export function withoutTags(text: string): string {
  return text.replace(/<[^>]*>/g, '');
}

/** Letters and digits alone, without case and accents. */
export function simple(text: Maybe<string>): string {
  return String(text ?? '')
    .toLowerCase()
    .normalize('NFKD')
    .replace(/[^\p{L}\p{N}]/gu, '');
}

export function spacedWords(line: string): string[] {
  return withoutTags(line).match(/\S+/g) ?? [];
}

/** The first letter decides. */
export function isRtlText(text: Maybe<string>): boolean {
  return RIGHT_TO_LEFT.test(/\p{L}/u.exec(withoutTags(text ?? ''))?.[0] ?? '');
}

/** From 0 to 1: the share of the longer line that the two have in common, in order. */
export function lineSimilarity(a: Maybe<string>, b: Maybe<string>): number {
  const [x, y] = [simple(a), simple(b)];
  if (x === y) return 1;
  const isContained = x.includes(y) || y.includes(x);
  const common = isContained ? Math.min(x.length, y.length) : longestCommonSubsequence(x, y);
  return common / Math.max(x.length, y.length);
}

function longestCommonSubsequence(x: string, y: string): number {
  const row = new Uint32Array(y.length);
  for (let i = 0; i < x.length; i++) {
    let diagonal = 0;
    let left = 0;
    for (let j = 0; j < y.length; j++) {
      const above = row[j] ?? 0;
      left = x[i] === y[j] ? diagonal + 1 : Math.max(above, left);
      row[j] = left;
      diagonal = above;
    }
  }
  return row.at(-1) ?? 0;
}
