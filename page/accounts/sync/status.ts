/** How the exchange with the account stands, for the Settings. */

import { emit } from '../../shell/events';

interface SyncStatus {
  isBusy: boolean;
  /** Why the last exchange failed; empty when it didn't. */
  failure: string;
  /** Playlists that the account has no room for. */
  waiting: number;
}

let status: SyncStatus = { isBusy: false, failure: '', waiting: 0 };

export function syncStatus(): SyncStatus {
  return status;
}

export function setSyncStatus(now: SyncStatus): void {
  status = now;
  emit('plovik:sync-status');
}
