/** What the universes add to Settings, which they share. */

import { whenShown } from '../../page/shell/layout/views';
import { mountAppsSettings } from './apps';
import { setUpHelp } from './help';
import { keepSettingsOrder } from './order';

export function setUpSharedSettings(): void {
  mountAppsSettings();
  setUpHelp();
  keepSettingsOrder();
  whenShown('settings', async () => (await import('./device-profile')).showDeviceProfile());
}
