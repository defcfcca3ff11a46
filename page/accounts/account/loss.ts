/** A sign-in that ended though nobody here ended it. Any page may find that out; the music page says it. */

import { isRecord, safeJson } from '../../shell/base';
import { reportError } from '../../shell/start/error-report';
import { Tm, type TranslatableMessage } from '../../shell/words';

const KEY = 'plovik_sync_account_lost';

export interface Loss {
  why: 'expired' | 'unreadable';
  user: string;
  told: boolean;
}

export function noteLoss(why: Loss['why'], user: string): void {
  reportError(`Signed out of the account: the token is ${why}`, 'WARN');
  localStorage.setItem(KEY, JSON.stringify({ why, user, told: false }));
}

export function forgetLoss(): void {
  localStorage.removeItem(KEY);
}

export function readLoss(): Loss | null {
  const stored = safeJson(KEY, null);
  if (!isRecord(stored) || typeof stored.user !== 'string') return null;
  return {
    why: stored.why === 'expired' ? 'expired' : 'unreadable',
    user: stored.user,
    told: stored.told === true,
  };
}

/** Gives each loss once. */
export function takeUntoldLoss(): Loss | null {
  const loss = readLoss();
  if (!loss || loss.told) return null;
  localStorage.setItem(KEY, JSON.stringify({ ...loss, told: true }));
  return loss;
}

export function lossText({ why }: Loss): TranslatableMessage {
  return why === 'expired'
    ? Tm('Your sign-in has expired. Your library is still here.')
    : Tm("This device couldn't keep your sign-in. Your library is still here.");
}
