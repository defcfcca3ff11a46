/** Sets the sync going. Loaded once the profile has been signed in or linked, and not before. */

import { on } from '../../shell/events';
import { signedInAccount } from '../account/client';
import { shortenOthersBy } from '../encore/make-room';
import { refresh, takeListenDbsFrom } from '../encore/statistics';
import { linkedDevices } from '../link/group';
import { startAccountSync } from './account-sync';
import { forgetDevices, listenDbs, shortenListens } from './devices';
import { flush, sendListens } from './local';
import { followPlaying } from './now-playing';

export async function run(): Promise<void> {
  startAccountSync();
  forgetStrangers();
  on('selvo:signed-out', forgetStrangers);
  on('plovik:unlinked', (gone) => forgetDevices((device) => device === gone));
  shortenOthersBy(shortenListens);
  takeListenDbsFrom(listenDbs);
  if (listenDbs().length) refresh();
  followPlaying();
  await flush();
  sendListens();
}

/** Without an account, only linked devices count. */
function forgetStrangers(): void {
  if (!signedInAccount()) forgetDevices((device) => !linkedDevices().some(({ id }) => id === device));
}
