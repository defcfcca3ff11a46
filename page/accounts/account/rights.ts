/** What the server last said that the account may do. */

import { isRecord } from '../../shell/base';
import { emit } from '../../shell/events';
import { type AccountRights, readAccount, readRights, writeAccount } from './record';
import type { ServerAnswer } from './request';

/** Null while signed out, and until some were received. */
export function rights(): AccountRights | null {
  return readAccount()?.rights ?? null;
}

export function rightsIn({ rights, vip }: ServerAnswer): AccountRights | null {
  return isRecord(rights) ? readRights({ ...rights, vip: vip ?? rights.vip, at: Date.now() }) : null;
}

/** Keeps the rights that an answer brings; one without them changes nothing. */
export function setRights(answer: ServerAnswer): void {
  const received = rightsIn(answer);
  const account = received && readAccount();
  if (!account) return;
  const former = account.rights;
  writeAccount({ ...account, rights: received });
  if (JSON.stringify({ ...former, at: 0 }) === JSON.stringify({ ...received, at: 0 })) return;
  announceRights();
  if (typeof former?.limits.musicPlaylists === 'number' && received.limits.musicPlaylists === null) {
    setTimeout(() => emit('selvo:playlists-unlimited'));
  }
}

/** On the next turn, when whoever brought them has finished. */
export function announceRights(): void {
  setTimeout(() => emit('selvo:rights'));
}
