/** Stored lists of other things than songs: albums, artists, skips. They may be as damaged as any. */

import { isRecord, safeArray } from '../base';
import { asText, dropMistyped } from './stored-songs';

/**
 * Every entry has the fields of `blank`, as texts and numbers like there. Those in `optionalTexts` are texts or
 * missing; others are kept as they are.
 */
export function readRecords<Entry extends object>(
  key: string,
  blank: Entry,
  optionalTexts: readonly (keyof Entry & string)[] = [],
): Entry[] {
  const fields = Object.entries(blank);
  const optional = optionalTexts.map((field): [string, string] => [field, 'string']);
  const entries = safeArray(key).filter(isRecord);
  for (const entry of entries) {
    for (const [field, empty] of fields) {
      const text = asText(entry[field]);
      entry[field] = typeof empty === 'number' ? Number(text) || empty : text || empty;
    }
    dropMistyped(entry, optional);
  }
  return entries as Entry[];
}
