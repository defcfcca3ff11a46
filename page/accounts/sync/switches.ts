/** Whether the sync runs, and for what. This much is known without loading it. */

import type { Category } from '../../../shared/storage/documents';
import { safeArray } from '../../shell/base';
import { signedInAccount } from '../account/client';
import { isLinked } from '../link/group';
import { stopLinks } from '../link/links';

const OFF_KEY = 'plovik_sync_off';

let stopped = false;

export function isSyncing(): boolean {
  return !stopped && (signedInAccount() !== null || isLinked());
}

export function isStopped(): boolean {
  return stopped;
}

/** Before the page is loaded anew. What is written from here on is found by the comparison at the next start. */
export function stopSync(): void {
  stopped = true;
  stopLinks();
}

/** A category that is off is neither sent nor taken. */
export function isCategoryOn(category: Category): boolean {
  return !safeArray(OFF_KEY).includes(category);
}

export function setCategory(category: Category, isOn: boolean): void {
  const others = safeArray(OFF_KEY).filter((off) => off !== category);
  localStorage.setItem(OFF_KEY, JSON.stringify(isOn ? others : [...others, category]));
}
