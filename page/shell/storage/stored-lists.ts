/** The listener's lists in `state`, and their stored copies. */

import { state } from '../state';
import { showToast } from '../toasts';
import { Tm } from '../words';
import { LIST_KEYS, storeSongs } from './stored-songs';

type ListName = keyof typeof LIST_KEYS;

/**
 * Writes the list as it stands in `state`, at once. False where it didn't fit: the stored one is as it was then,
 * and whoever changed the list must not tell of success.
 */
export function saveList(name: ListName): boolean {
  return storeSongs(LIST_KEYS[name], state[name]);
}

/** The storage says this by itself only once a minute; a change that the listener just made has to, every time. */
export function tellStorageFull(): void {
  showToast(Tm('Storage is full: some changes could not be saved'), 'error');
}
