/** Adding, changing and opening the profiles of this computer. */

import { SETTINGS } from '../../../shared/storage/settings';
import { allowQueueSaves, saveQueueState } from '../../player/queue/queue-store';
import { emit } from '../../shell/events';
import {
  chooseProfile,
  PlovikProfiles,
  type Profile,
  saveProfiles,
  storageOf,
} from '../../shell/storage/profiles';
import { chosen } from '../../shell/storage/settings';
import { tellStorageFull } from '../../shell/storage/stored-lists';

export type ProfileLook = Pick<Profile, 'name' | 'color' | 'emoji'>;

const ID_LENGTH = 8;

export function addProfile(look: ProfileLook): void {
  const random = crypto.getRandomValues(new Uint8Array(ID_LENGTH));
  const id = Array.from(random, (byte) => (byte % 36).toString(36)).join('');
  if (storeProfiles([...PlovikProfiles.list(), { id, ...look, created: Date.now() }])) passOnLanguage(id);
}

/** The one thing that a new profile inherits: whoever opens it has to find the way back. */
function passOnLanguage(id: string): void {
  const language = chosen('language');
  try {
    if (language) storageOf(id).setItem(SETTINGS.language.key, language);
  } catch (error) {
    console.warn('The new profile starts in the default language:', error);
  }
}

export function changeProfile(id: string, look: ProfileLook): void {
  storeProfiles(PlovikProfiles.list().map((one) => (one.id === id ? { ...one, ...look } : one)));
}

/** False where the storage had no room, which is then said. */
export function storeProfiles(profiles: readonly Profile[]): boolean {
  const isSaved = saveProfiles(profiles);
  if (isSaved) emit('plovik:profiles');
  else tellStorageFull();
  return isSaved;
}

export function switchProfile(id: string): void {
  if (id === PlovikProfiles.id) return;
  saveQueueState();
  if (!chooseProfile(id)) {
    tellStorageFull();
    return;
  }
  allowQueueSaves(false);
  location.reload();
}
