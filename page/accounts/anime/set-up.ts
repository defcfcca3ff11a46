/** What the anime site tells, for the profile and its account. None of it is loaded before the site was opened. */

import { on } from '../../shell/events';
import { RECAP_KEY, SAVE_KEY } from './keys';

const FIRST_EXCHANGE_MS = 5000;

let loaded: Promise<typeof import('./messages')> | undefined;

export function setUpAnimeSave(): void {
  if (localStorage.getItem(SAVE_KEY)) setTimeout(() => withAnime((all) => all.syncSave()), FIRST_EXCHANGE_MS);
  on('selvo:send-time', flushRecap);
}

/** A message of the site, which may be anything. */
export function anime(message: unknown): void {
  withAnime((all) => all.hear(message));
}

export function flushRecap(): void {
  if (localStorage.getItem(RECAP_KEY)) withAnime((all) => all.sendRecaps());
}

/** One promise for all, so that messages keep their order. */
function withAnime(act: (all: typeof import('./messages')) => Promise<void>): void {
  loaded ??= import('./messages');
  loaded.then(act).catch((error) => console.warn('[anime] failed:', error));
}
