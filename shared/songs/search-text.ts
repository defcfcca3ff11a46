/** Accents, Hebrew points, Arabic vowel and reading marks, and the tatweel that only stretches a word. */
const MARKS = /[\u0300-\u036F\u0591-\u05C7\u0610-\u061A\u064B-\u065F\u0670\u06D6-\u06ED\u0640]/g;

/** Letters that Arabic, Persian and Urdu keyboards write differently for the same sound. */
const SAME_LETTERS: readonly [RegExp, string][] = [
  [/[\u06CC\u0649]/g, '\u064A'],
  [/\u06A9/g, '\u0643'],
  [/[\u0629\u06C1]/g, '\u0647'],
];

/** The fold behind every search and filter box: "Café Noir" is found by "cafe noir". */
export function normalizeSearch(value: unknown): string {
  if (typeof value !== 'string') return '';
  let text = value.normalize('NFKD').replace(MARKS, '');
  for (const [letters, letter] of SAME_LETTERS) text = text.replace(letters, letter);
  return text.toLowerCase().replace(/\s+/g, ' ').trim();
}
