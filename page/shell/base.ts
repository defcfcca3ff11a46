/** Small helpers that every page feature uses. */

import { isRecord } from '../../shared/outside-values';

export { isRecord };

/** The stored JSON, or the fallback where nothing readable is stored. */
export function safeJson<T>(key: string, fallback: T): unknown | T {
  try {
    const text = localStorage.getItem(key);
    return text === null ? fallback : JSON.parse(text);
  } catch {
    return fallback;
  }
}

/** The stored record; an empty one in place of anything else. */
export function safeRecord(key: string): Record<string, unknown> {
  const value = safeJson(key, null);
  return isRecord(value) ? value : {};
}

/** The stored list, its entries as they are. Lists of songs are read with `readSongs`, which cleans them. */
export function safeArray<T>(key: string): T[] {
  const value = safeJson(key, null);
  return Array.isArray(value) ? value : [];
}

/**
 * Runs an asynchronous step over a list, at most `limit` at a time. The results keep the list's order.
 * After a failure no further item starts; the running ones end before the pool rejects.
 */
export async function pool<Item, Result>(
  items: readonly Item[],
  limit: number,
  fn: (item: Item, index: number) => Promise<Result>,
): Promise<Result[]> {
  const results: Result[] = new Array(items.length);
  const entries = items.entries();
  let failed = false;
  const worker = async () => {
    for (const [index, item] of entries) {
      if (failed) return;
      try {
        results[index] = await fn(item, index);
      } catch (error) {
        failed = true;
        throw error;
      }
    }
  };
  const ended = await Promise.allSettled(Array.from({ length: Math.min(limit, items.length) }, worker));
  for (const end of ended) if (end.status === 'rejected') throw end.reason;
  return results;
}

/** Keeps a cache small: drops the oldest entries over the limit. */
export function capMap<Key>(map: Map<Key, unknown>, limit: number): void {
  for (const key of map.keys()) {
    if (map.size <= limit) return;
    map.delete(key);
  }
}
