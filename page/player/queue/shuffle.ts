/**
 * Shuffle plays every song of a queue once before any song a second time. Entries are compared by identity:
 * two entries of the same song are two entries.
 */

import type { QueuedTrack } from '../../shell/records';
import { state } from '../../shell/state';
import { taste } from '../taste';

interface ShuffleBag {
  /** The very list that this memory belongs to. */
  queue: QueuedTrack[] | null;
  /** Heard in the current round. */
  played: Set<QueuedTrack>;
  /** Asked for with "Play next", oldest first. */
  next: QueuedTrack[];
  /** Chosen ahead, so that it can be made ready. */
  planned: QueuedTrack | null;
}

export const shuffleBag: ShuffleBag = { queue: null, played: new Set(), next: [], planned: null };

export function resetShuffle(): void {
  Object.assign(shuffleBag, { queue: null, played: new Set(), next: [], planned: null });
}

/** The index that Next plays. */
export function pickShuffleIndex(): number {
  const { queue, queueIndex } = state;
  const current = queue[queueIndex];
  if (shuffleBag.queue !== queue) {
    shuffleBag.queue = queue;
    shuffleBag.played = new Set();
  }
  if (current) shuffleBag.played.add(current);

  while (shuffleBag.next.length) {
    const wanted = shuffleBag.next.shift();
    const index = wanted ? queue.indexOf(wanted) : -1;
    if (index >= 0 && index !== queueIndex) return index;
  }

  const planned = shuffleBag.planned;
  shuffleBag.planned = null;
  if (planned && !shuffleBag.played.has(planned)) {
    const index = queue.indexOf(planned);
    if (index >= 0 && index !== queueIndex) return index;
  }

  if (queue.length < 2) return 0;
  const unheard = otherIndexes((entry) => !taste.isBlocked(entry) && !shuffleBag.played.has(entry));
  if (unheard.length) return pickOne(unheard) ?? 0;
  shuffleBag.played = new Set(current ? [current] : []);
  return pickOne(otherIndexes((entry) => !taste.isBlocked(entry))) ?? pickOne(otherIndexes(() => true)) ?? 0;
}

/** The entry that Next will play, chosen now and kept. */
export function planShuffleNext(): QueuedTrack | null {
  const { queue, queueIndex } = state;
  if (queue.length < 2) return null;
  const isAhead = (entry: QueuedTrack | null) =>
    entry !== null && entry !== queue[queueIndex] && queue.includes(entry);
  const wanted = shuffleBag.next.find(isAhead);
  if (wanted) return wanted;
  if (isAhead(shuffleBag.planned)) return shuffleBag.planned;

  const played = heard();
  const index =
    pickOne(otherIndexes((entry) => !taste.isBlocked(entry) && !played.has(entry))) ??
    pickOne(otherIndexes((entry) => !taste.isBlocked(entry))) ??
    pickOne(otherIndexes(() => true));
  shuffleBag.planned = (index !== undefined && queue[index]) || null;
  return shuffleBag.planned;
}

/** Whether every other entry was heard and nothing was asked for. */
export function isRoundOver(): boolean {
  const { queue, queueIndex } = state;
  const played = heard();
  if (shuffleBag.next.some((entry) => entry !== queue[queueIndex] && queue.includes(entry))) return false;
  return otherIndexes((entry) => !played.has(entry)).length === 0;
}

function heard(): ReadonlySet<QueuedTrack> {
  return shuffleBag.queue === state.queue ? shuffleBag.played : new Set();
}

function otherIndexes(wanted: (entry: QueuedTrack) => boolean): number[] {
  const indexes: number[] = [];
  state.queue.forEach((entry, index) => {
    if (index !== state.queueIndex && wanted(entry)) indexes.push(index);
  });
  return indexes;
}

function pickOne<Item>(items: readonly Item[]): Item | undefined {
  return items[Math.floor(Math.random() * items.length)];
}
