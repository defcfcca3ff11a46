/**
 * What has become of the lists since they were last compared, and when. The next comparison may only follow at a later
 * start, and what others did meanwhile is newer.
 */

import { STAMPS_KEY } from '../../../shared/storage/sync-keys';

const WRITTEN_KEY = 'plovik_sync_written';
const RESTORED_KEY = 'plovik_sync_restored_at';
/** Earlier versions leave theirs for good. It tells of lists that were never compared. */
const OLDER_RESTORED_KEY = 'plovik_sync_restored';
/** They belong to the library. */
export const UNCOMPARED_KEYS = [WRITTEN_KEY, RESTORED_KEY, OLDER_RESTORED_KEY];

/** Always of one length, so that a full storage has room for it. */
const NOTHING = '0'.repeat(String(Date.now()).length);

export function noteWritten(): void {
  localStorage.setItem(WRITTEN_KEY, String(Date.now()));
}

/** The lists came back from a backup. */
export function noteRestored(storage: Pick<Storage, 'setItem'>): void {
  storage.setItem(RESTORED_KEY, String(Date.now()));
}

/** 0 where nobody has seen a change. */
export function writtenAt(): number {
  return timeAt(WRITTEN_KEY);
}

/** 0 unless a restore is still to be compared. */
export function restoredAt(): number {
  return timeAt(RESTORED_KEY) || (localStorage.getItem(STAMPS_KEY) === null ? timeAt(OLDER_RESTORED_KEY) : 0);
}

export function noteCompared(): void {
  if (writtenAt()) localStorage.setItem(WRITTEN_KEY, NOTHING);
}

/** A second comparison that counts as the first would bring back what was deleted elsewhere since. */
export function forgetRestored(): void {
  for (const key of [RESTORED_KEY, OLDER_RESTORED_KEY]) {
    if (localStorage.getItem(key) !== null) localStorage.removeItem(key);
  }
}

/** A clock that was ahead and has been set right since must not put the change ahead of all that follows. */
function timeAt(key: string): number {
  const at = Number(localStorage.getItem(key));
  return Number.isSafeInteger(at) ? Math.min(at, Date.now()) : 0;
}
