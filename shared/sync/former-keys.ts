/**
 * A song that is known by name alone gets another key once its upload is found, on the device that plays it. It
 * remembers the one it had, and whatever happened to that one elsewhere counts for it too: else a song that was
 * removed there would return under its new key.
 */

import { type Item, isPresent, type List } from './items';

/** Less than a removal adds, so that the two can be told apart. */
const CHANGE_OF_KEY = 1;
export const REMOVAL = 2;

/** In a playlist, the second copy of a song was the second copy of what it was. */
function formerKeyOf(key: string, value: string): string | undefined {
  if (!value.includes('"formerKey":')) return undefined;
  const { formerKey } = JSON.parse(value);
  return typeof formerKey === 'string' ? formerKey + (/\n\d+$/.exec(key)?.[0] ?? '') : undefined;
}

/** The former key came or went after the song had changed it. */
export function isOutlived(list: List | undefined, key: string, { value, in: at }: Item): boolean {
  return outlivedAt(list, key, value) > at;
}

function outlivedAt(list: List | undefined, key: string, value = ''): number {
  return list?.get(formerKeyOf(key, value) ?? '')?.in ?? 0;
}

/**
 * Corrects what a comparison has found, where a song's going and another's coming are one change of key. In a backup
 * that `isRestored`, the song has come anew.
 */
export function followFormerKeys(
  rows: readonly { key: string; value: string }[],
  list: List | undefined,
  news: Map<string, Item>,
  isRestored: boolean,
): void {
  for (const [key, { value }] of news) {
    const gone = value === undefined ? list?.get(key) : undefined;
    // Every device finds the same mark, so that nobody's later wish is overruled.
    if (gone && isOutlived(list, key, gone)) news.set(key, { in: outlivedAt(list, key, gone.value) });
  }
  for (const { key, value } of rows) {
    const formerKey = formerKeyOf(key, value);
    if (!formerKey) continue;
    const [before, known] = [list?.get(formerKey), list?.get(key)];
    const [former, item] = [news.get(formerKey) ?? before, news.get(key) ?? known];
    if (!former || !isPresent(item)) continue;
    if (!isRestored && isPresent(before) && !isPresent(former) && !isPresent(known)) {
      news.set(formerKey, { in: before.in + CHANGE_OF_KEY });
      news.set(key, { ...item, in: Math.max(before.in, known?.in ?? 0) + CHANGE_OF_KEY });
    } else if (former.in > item.in) {
      // Both stood here side by side, and the listener has left this one.
      news.set(key, { ...item, in: former.in });
    }
  }
}
