/** The account's rights as answers. Each is read at the moment of asking. */

import type { AccountRights } from '../account/record';
import { rights } from '../account/rights';

/** For whoever has no rights, and for a limit that the rights don't name. */
export const FREE = {
  filmLists: 2,
  musicPlaylists: 3,
  cultureLists: 3,
  profiles: 2,
  partyMembers: 2,
  partyFilmsPerDay: 1,
} as const;

/** A VIP ends at its date, online or not. */
export function usableRights(): AccountRights | null {
  const kept = rights();
  const end = kept?.tier === 'VIP' && kept.vip?.state === 'active' && kept.vip.expiresAt;
  return end && end < Date.now() ? null : kept;
}

export function isVip(): boolean {
  return usableRights()?.tier === 'VIP';
}

export function can(feature: string): boolean {
  return usableRights()?.features[feature] === true;
}

/** Null means no limit. */
export function limit(name: string): number | null {
  return new Map(Object.entries({ ...FREE, ...usableRights()?.limits })).get(name) ?? null;
}

/** Whether one more may be made beside so many. */
export function room(name: string, count: number): boolean {
  return count < (limit(name) ?? Number.POSITIVE_INFINITY);
}
