/** What the account allows. Every feature asks here before it acts; a refusal explains itself. */

import { SELVO_CONFIG } from '../../shared/config';
import { state } from './state';

export type Feature = 'music.download' | 'music.import' | 'theme.custom' | 'android.icon';

/** Who knows the rights, and has the window that explains a refusal. */
interface Gate {
  can(feature: Feature): boolean;
  room(name: string, count: number): boolean;
  open(reason: string): void;
}

export const VIP_LOOK_KEY = 'selvo:vip';

/** Missing without a server for accounts: nobody could ever get a right then, so nobody is refused. */
let gate: Gate | undefined;

export function useGate(rights: Gate): void {
  gate = rights;
}

export function vipAllows(feature: Feature): boolean {
  return !gate || gate.can(feature) || refuse(feature);
}

/** Whether one more may be made beside so many. */
export function vipRoom(name: 'musicPlaylists' | 'profiles', count: number): boolean {
  return !gate || gate.room(name, count) || refuse(name);
}

export function playlistRoom(): boolean {
  return !gate || vipRoom('musicPlaylists', state.playlists.length);
}

/** Own colours. The flag is there before the account is known, for the first paint of every page. */
export function vipLook(): boolean {
  return !SELVO_CONFIG.SERVER || localStorage.getItem(VIP_LOOK_KEY) === '1';
}

/** For controls, before they save anything. */
export function vipLookBlocked(): boolean {
  if (vipLook()) return false;
  refuse('theme.custom');
  return true;
}

function refuse(reason: string): false {
  gate?.open(reason);
  return false;
}
