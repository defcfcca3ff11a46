/** Exchanges snapshots with the account: one request at a time, and only what the other side lacks. */

import { partsOf } from '../../../shared/sync/parts';
import { PLAYLISTS } from '../../../shared/sync/playlists';
import { joinSnapshots, type Snapshot } from '../../../shared/sync/snapshot';
import { isRecord, safeJson } from '../../shell/base';
import { on } from '../../shell/events';
import { state } from '../../shell/state';
import { T } from '../../shell/words';
import { accountCall, noteSynced, signedInAccount } from '../account/client';
import { AccountError } from '../account/request';
import { rights } from '../account/rights';
import { ACCOUNT, flush, localSnapshot, onChanges, receiveSnapshot, sendListens } from './local';
import { adoptLibrary } from './owner';
import { nextTurn } from './slices';
import { setSyncStatus } from './status';
import { isSyncing } from './switches';
import { warn } from './warn';

const PROGRESS_KEY = 'plovik_sync_progress';
const AFTER_CHANGE_MS = 2000;
const EVERY_MS = 5 * 60_000;

/** The account's revision that was merged last; 0 asks for everything. */
let rev = 0;
/** The changes since the last request; "all" where they aren't known one by one. */
let unsent: Snapshot[] | 'all' = 'all';
let wantsAll = false;
/** How many playlists the account had no room for, at the last exchange. */
let turnedAway = 0;
let isRunning = false;
let isAskedAgain = false;
let timer: ReturnType<typeof setTimeout> | undefined;

export function startAccountSync(): void {
  readProgress();
  onChanges(noteChanges);
  on('selvo:signed-in', () => {
    readProgress();
    syncNow();
  });
  on('selvo:playlists-unlimited', () => noteChanges({ v: 1, again: true }, null, 0));
  window.addEventListener('online', syncNow);
  on('plovik:window-shown', () => {
    if (Date.now() - (signedInAccount()?.last ?? 0) > EVERY_MS) syncNow();
  });
  setInterval(() => document.hidden || syncNow(), EVERY_MS);
  syncNow();
}

export function syncNow(): void {
  clearTimeout(timer);
  timer = undefined;
  isAskedAgain = true;
  if (!isRunning) void syncWhileAsked();
}

async function syncWhileAsked(): Promise<void> {
  isRunning = true;
  while (isAskedAgain && isSyncing() && signedInAccount()) {
    isAskedAgain = false;
    setSyncStatus({ isBusy: true, failure: '' });
    const failure = await exchange().catch((error) => {
      warn('the account', error);
      return error instanceof AccountError ? error.message : T("Couldn't sync. Try again later.");
    });
    setSyncStatus({ isBusy: false, failure: signedInAccount() ? failure : '' });
  }
  isRunning = false;
}

/** Answers what went wrong, in words; nothing where all went through. */
async function exchange(): Promise<string> {
  const account = signedInAccount();
  if (!account) return '';
  adoptLibrary(account);
  await flush();
  sendListens();
  if (wantsAll) rev = 0;
  wantsAll = false;
  const parts = await takeUnsent();
  const count = parts.length;
  try {
    do {
      await nextTurn();
      // Whoever signed in meanwhile must not get the library of the one before.
      if (!isStill(account)) throw new AccountError('signed out');
      const failure = await exchangePart(account, parts[0]);
      if (failure || !isStill(account)) return failure;
      parts.shift();
    } while (parts.length);
  } finally {
    if (!isStill(account)) unsent = 'all';
    else if (unsent !== 'all') unsent = [...parts, ...unsent];
    // A line that breaks now and then gets it all across in the end.
    isAskedAgain ||= parts.length > 0 && parts.length < count;
  }
  offerTurnedAway();
  storeProgress(unsent.length > 0 || turnedAway > 0);
  noteSynced();
  return '';
}

async function exchangePart(account: { user: string }, snapshot: Snapshot | undefined): Promise<string> {
  const answer = await accountCall('/api/account/sync', { rev, ...(snapshot && { snapshot }) });
  if (typeof answer.rev !== 'number') throw new Error('The answer has no revision');
  // The account has gone back in time.
  if (answer.rev < rev) noteChanges({ v: 1, again: true }, null);
  if (answer.snapshot) {
    const { isWhole } = await receiveSnapshot(answer.snapshot, ACCOUNT);
    if (!isWhole) return T("Part of your account couldn't be saved on this device. Its storage may be full.");
  }
  if (!isStill(account)) return '';
  rev = answer.rev;
  storeProgress(true);
  return '';
}

function isStill({ user }: { user: string }): boolean {
  return isSyncing() && signedInAccount()?.user === user;
}

async function takeUnsent(): Promise<Snapshot[]> {
  const changes = unsent;
  unsent = [];
  clearTimeout(timer);
  timer = undefined;
  const snapshot = changes === 'all' ? null : joinSnapshots(changes);
  if (snapshot && !mayLackPlaylists(snapshot)) return partsOf(snapshot);
  return partsOf(
    await localSnapshot().catch((error) => {
      unsent = 'all';
      throw error;
    }),
  );
}

/** An account at its limit has turned playlists away, and a change to one of those is no use without the rest. */
function mayLackPlaylists({ library = {} }: Snapshot): boolean {
  return overLimit() >= 0 && Object.keys(library).some((list) => list.startsWith(PLAYLISTS));
}

/** Playlists that were turned away don't change when room is made for them, so nothing else would send them again. */
function offerTurnedAway(): void {
  const before = turnedAway;
  turnedAway = Math.max(0, overLimit());
  if (turnedAway >= before) return;
  unsent = 'all';
  isAskedAgain = true;
}

function overLimit(): number {
  return state.playlists.length - (rights()?.limits.musicPlaylists ?? Number.POSITIVE_INFINITY);
}

function noteChanges(snapshot: Snapshot, from: string | null, delay = AFTER_CHANGE_MS): void {
  if (from === ACCOUNT || !signedInAccount()) return;
  if (snapshot.again) {
    unsent = 'all';
    wantsAll = true;
  } else if (unsent !== 'all') unsent.push(snapshot);
  storeProgress(true);
  if (delay) timer ??= setTimeout(syncNow, delay);
  else syncNow();
}

function readProgress(): void {
  const stored = signedInAccount()?.last ? safeJson(PROGRESS_KEY, null) : null;
  rev = isRecord(stored) ? Number(stored.rev) || 0 : 0;
  unsent = isRecord(stored) && stored.unsent === 0 ? [] : 'all';
}

/** The mark is a digit, so that a full storage has room for it either way. */
function storeProgress(hasUnsent: boolean): void {
  localStorage.setItem(PROGRESS_KEY, JSON.stringify({ rev: wantsAll ? 0 : rev, unsent: Number(hasUnsent) }));
}
