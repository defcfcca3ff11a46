/** Finds things by the words in their texts, the way the services do: what fits best first, then what is played most. */
export class Finder<T> {
  private entries: { item: T; words: string[] }[];
  private known: Set<string>;

  constructor(
    items: T[],
    textOf: (item: T) => string,
    private weightOf: (item: T, asked: string[]) => number = () => 0,
  ) {
    this.entries = items.map((item) => ({ item, words: wordsOf(textOf(item)) }));
    this.known = new Set(this.entries.flatMap((entry) => entry.words));
  }

  find(query: string, limit = 20): T[] {
    const asked = wordsOf(query).filter((word) => !fillers.has(word));
    if (asked.length === 0) return [];
    return this.entries
      .map(({ item, words }) => ({
        item,
        fit: asked.filter((word) => words.some(beginsWith(word))).length / asked.length,
      }))
      .filter(({ fit }) => fit > 0.5)
      .map((found) => ({ ...found, weight: this.weightOf(found.item, asked) }))
      .sort((a, b) => b.fit - a.fit || b.weight - a.weight)
      .slice(0, limit)
      .map(({ item }) => item);
  }

  /** The query with each misspelt word replaced by a known one; undefined where there is nothing to correct. */
  correct(query: string): string | undefined {
    const words = wordsOf(query);
    const known = [...this.known];
    const corrected = words.map((word) =>
      fillers.has(word) || known.some(beginsWith(word))
        ? word
        : (known.find((other) => isOneEditAway(word, other)) ?? word),
    );
    return corrected.some((word, index) => word !== words[index]) ? corrected.join(' ') : undefined;
  }
}

/** How much of a title was asked for, from 0 to 1. */
export function shareAsked(title: string, asked: string[]): number {
  const words = wordsOf(title);
  return words.filter((word) => asked.includes(word)).length / Math.max(1, words.length);
}

/** Words that people and programs add to a search, and that no service insists on. */
const fillers = new Set(['official', 'audio', 'video', 'the', 'a', 'by', 'and', 'feat', 'ft']);

const beginsWith = (asked: string) => (word: string) =>
  word === asked || (asked.length > 2 && word.startsWith(asked));

export function wordsOf(text: string): string[] {
  return text
    .normalize('NFKD')
    .replace(/\p{M}/gu, '')
    .toLowerCase()
    .split(/[^\p{L}\p{N}]+/u)
    .filter(Boolean);
}

function isOneEditAway(a: string, b: string): boolean {
  if (a.length < 4 || Math.abs(a.length - b.length) > 1) return false;
  let from = 0;
  while (from < a.length && a[from] === b[from]) from += 1;
  const [restA, restB] = [a.slice(from), b.slice(from)];
  const isSwapped = restA[0] === restB[1] && restA[1] === restB[0] && restA.slice(2) === restB.slice(2);
  return (
    isSwapped || restA.slice(1) === restB.slice(1) || restA.slice(1) === restB || restA === restB.slice(1)
  );
}
