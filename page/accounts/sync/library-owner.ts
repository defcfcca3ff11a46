/** Whose library is on this profile. Known without loading the sync. */

import { OWNER_KEY } from '../../../shared/storage/sync-keys';
import { fingerprint } from '../account/fingerprint';

/** Whose library was here before any other. */
export const FIRST_OWNER_KEY = 'plovik_sync_first_owner';

/** Tells the libraries that have been on this profile apart; empty for the first. */
export function libraryId(): string {
  const owner = localStorage.getItem(OWNER_KEY) ?? '';
  return owner === (localStorage.getItem(FIRST_OWNER_KEY) ?? owner) ? '' : fingerprint(owner);
}
