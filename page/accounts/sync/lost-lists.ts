/** Lists that the storage has lost since the last run. They are looked for before anybody writes them anew. */

import { LISTS } from '../../../shared/storage/keeping';
import { PROGRESS_KEY, STAMPS_KEY } from '../../../shared/storage/sync-keys';
import { safeRecord } from '../../shell/base';

/**
 * With the stamps of a lost list, the first song in its place would delete all the others elsewhere. Without them
 * the list is filled again: the account is asked for everything, and linked devices always send it.
 */
export function forgetLostLists(): void {
  const stamps = localStorage.getItem(STAMPS_KEY);
  // An emptied list is still there.
  const lost = LISTS.filter((key) => localStorage.getItem(key) === null && stamps?.includes(`"${key}":[[`));
  if (!lost.length) return;
  const isKept = ([name]: [string, unknown]) =>
    !lost.some((key) => name === key || name.startsWith(`${key}/`));
  const kept = Object.fromEntries(Object.entries(safeRecord(STAMPS_KEY)).filter(isKept));
  localStorage.setItem(STAMPS_KEY, JSON.stringify(kept));
  localStorage.removeItem(PROGRESS_KEY);
}
