import type { Seed } from '../../../shared/recommendations';
import { at, listAt, textAt } from '../json';

export function readSeed(record: unknown): Seed {
  const weight = Number(textAt(record, 'weight'));
  return {
    artist: textAt(record, 'artist'),
    title: textAt(record, 'title'),
    id: textAt(record, 'id'),
    platform: textAt(record, 'platform') || 'youtube',
    weight: weight > 0 && Number.isFinite(weight) ? weight : 1,
  };
}

/** The texts of a list in a request; whatever else it holds is passed over. */
export function textsAt(body: unknown, ...path: string[]): string[] {
  return listAt(at(body, ...path)).filter((item) => typeof item === 'string');
}

/** Draws lots, without putting back: the heavier a seed, the likelier. */
export function pickWeightedSeeds(seeds: readonly Seed[], count: number): Seed[] {
  const left = [...seeds];
  const picked: Seed[] = [];
  while (picked.length < count && left.length > 0) {
    let lot = Math.random() * left.reduce((total, { weight = 1 }) => total + weight, 0);
    const drawn = left.findIndex(({ weight = 1 }) => {
      lot -= weight;
      return lot <= 0;
    });
    picked.push(...left.splice(Math.max(0, drawn), 1));
  }
  return picked;
}
