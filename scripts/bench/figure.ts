/** One line of the bench: how many times as much as the plain thing it is measured against. */
export interface Figure {
  label: string;
  against: string;
  aim?: { atMost: number } | { atLeast: number };
}

/** Figures that are taken together, since they need the same preparation. */
export interface Measure {
  figures: Figure[];
  /** A value for each figure, in their order. */
  take(): Promise<number[]>;
}

/** The value is judged as it is printed, and one that could not be taken misses any aim. */
export function lineOf({ label, against, aim }: Figure, value: number): string {
  const printed = value.toFixed(2);
  const line = `${label}: ${printed} × ${against}`;
  if (!aim) return `       ${line}`;
  const [isMet, words] =
    'atMost' in aim
      ? [Number(printed) <= aim.atMost, `${aim.atMost} or less`]
      : [Number(printed) >= aim.atLeast, `${aim.atLeast} or more`];
  return `${isMet ? 'ok    ' : 'MISSED'} ${line} (aim: ${words})`;
}

export const median = (values: number[]): number => {
  const sorted = [...values].sort((a, b) => a - b);
  return sorted[Math.floor(sorted.length / 2)] ?? Number.NaN;
};

/** The results of the same work, done so often. */
export async function times<Result>(count: number, work: () => Promise<Result>): Promise<Result[]> {
  const results: Result[] = [];
  while (results.length < count) results.push(await work());
  return results;
}
