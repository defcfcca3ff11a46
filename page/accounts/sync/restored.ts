/** When the profile last came back from a backup. The first comparison after it stamps what came with this time. */

export const RESTORED_KEY = 'plovik_sync_restored';

export function noteRestored(storage: Pick<Storage, 'setItem'>): void {
  storage.setItem(RESTORED_KEY, String(Date.now()));
}

/** 0 for never. */
export function restoredAt(): number {
  const at = Number(localStorage.getItem(RESTORED_KEY));
  return Number.isSafeInteger(at) ? at : 0;
}
