/** A list's order as a number for each item, so that a move changes one item and not all. */

export interface Placed {
  key: string;
  place: number;
}

/** Closer than this, two places can't be trusted to have another between them. */
const LEAST_STEP = 1e-6;

export function byPlace(a: Placed, b: Placed): number {
  return a.place - b.place || (a.key < b.key ? -1 : 1);
}

/**
 * The places for a list in its new order; a newcomer is given as undefined. The longest run that is still in order
 * keeps its places, and the rest get numbers in between.
 */
export function placesFor(list: readonly (Placed | undefined)[]): number[] {
  const places: number[] = [];
  for (const index of longestRun(list)) {
    const high = list[index]?.place ?? 0;
    const count = index - places.length;
    const low = places.at(-1) ?? high - count - 1;
    const step = (high - low) / (count + 1);
    // Without room before it, this one moves too.
    if (count && step < LEAST_STEP) continue;
    for (let gap = 1; gap <= count; gap++) places.push(low + gap * step);
    places.push(high);
  }
  while (places.length < list.length) places.push(Math.floor(places.at(-1) ?? 0) + 1);
  return places;
}

/** The indexes of a longest rising subsequence, by patience sorting. */
function longestRun(list: readonly (Placed | undefined)[]): number[] {
  interface Link {
    item: Placed;
    index: number;
    before: Link | undefined;
  }
  const ends: Link[] = [];
  for (const [index, item] of list.entries()) {
    if (!item) continue;
    let [low, high] = [0, ends.length];
    while (low < high) {
      const middle = (low + high) >> 1;
      if (byPlace(ends[middle]?.item ?? item, item) < 0) low = middle + 1;
      else high = middle;
    }
    ends[low] = { item, index, before: ends[low - 1] };
  }
  const run: number[] = [];
  for (let link = ends.at(-1); link; link = link.before) run.push(link.index);
  return run.reverse();
}
