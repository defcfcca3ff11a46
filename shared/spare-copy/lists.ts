/** Stored lists, as far as the copy has to look into them. */

import { isRecord } from '../outside-values';

/** Each entry once, the storage's own first. */
export function united(own: string, lost: string): string {
  const [ours, theirs] = [parsed(own), parsed(lost)];
  if (isRecord(ours) || isRecord(theirs)) return JSON.stringify(unitedRecords(ours, theirs));
  const known = new Set<unknown>();
  const entries = [...entriesIn(own), ...entriesIn(lost)].filter((entry) => {
    const id = (isRecord(entry) && entry.id) || JSON.stringify(entry);
    return !known.has(id) && known.add(id);
  });
  return JSON.stringify(entries);
}

/** The statistics have records in their records: days, and the songs of each. */
function unitedRecords(own: unknown, lost: unknown): unknown {
  if (!isRecord(own)) return own ?? lost;
  if (!isRecord(lost)) return own;
  const keys = Object.keys({ ...lost, ...own });
  return Object.fromEntries(keys.map((key) => [key, unitedRecords(own[key], lost[key])]));
}

export function entriesIn(text: string): unknown[] {
  const list = parsed(text);
  return Array.isArray(list) ? list : [];
}

function parsed(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}
