/** Own colours are a right of the account. The flag is there before the account is known, for the first paint. */

import { SELVO_CONFIG } from '../../shared/config';
import { showVipWindow } from './neighbours';

export function vipLook(): boolean {
  // Without a server for accounts nobody could ever get the right, so nobody is refused.
  return !SELVO_CONFIG.SERVER || localStorage.getItem('selvo:vip') === '1';
}

/** For controls, before they save anything: says itself what is missing. */
export function vipLookBlocked(): boolean {
  if (vipLook()) return false;
  showVipWindow('theme.custom');
  return true;
}
