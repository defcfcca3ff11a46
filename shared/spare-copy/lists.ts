/** Stored lists, as far as the copy has to look into them. */

import { isRecord } from '../outside-values';

/** Each entry once, the storage's own first. */
export function united(own: string, lost: string): string {
  const known = new Set<unknown>();
  const entries = [...entriesIn(own), ...entriesIn(lost)].filter((entry) => {
    const id = (isRecord(entry) && entry.id) || JSON.stringify(entry);
    return !known.has(id) && known.add(id);
  });
  return JSON.stringify(entries);
}

export function entriesIn(text: string): unknown[] {
  try {
    const list: unknown = JSON.parse(text);
    return Array.isArray(list) ? list : [];
  } catch {
    return [];
  }
}
