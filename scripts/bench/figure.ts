/** One line of the bench: how many times as much as the plain thing it is measured against. */
export interface Figure {
  label: string;
  value: number;
  against: string;
  aim: string;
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
