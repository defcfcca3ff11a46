/** What the account allows. Every feature asks here before it acts. */

import { SELVO_CONFIG } from '../../shared/config';
import { showToast } from './toasts';

/** Whether the account may use a feature; says so itself where it may not. Without accounts everybody may. */
export function vipAllows(_feature: 'music.import' | 'music.download' | 'android.icon'): boolean {
  return true;
}

/** Whether the account may have one more playlist; says so itself where it may not. */
export function playlistRoom(): boolean {
  return true;
}

/** Own colours. The flag is there before the account is known, for the first paint. */
export function vipLook(): boolean {
  // Without a server for accounts nobody could ever get the right, so nobody is refused.
  return !SELVO_CONFIG.SERVER || localStorage.getItem('selvo:vip') === '1';
}

/** For controls, before they save anything: says itself what is missing. */
export function vipLookBlocked(): boolean {
  if (vipLook()) return false;
  showToast('Couleurs réservées aux VIP');
  return true;
}
