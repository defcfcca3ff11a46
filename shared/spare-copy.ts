/**
 * The spare copy of the pages' storage. The engine replaces a database that it can't read by an empty one, and one
 * that was cut off in mid-write by what it held before. The host keeps a copy outside the engine's folder, and gives
 * it back to the first page that finds its storage without its mark, or with an older one.
 */

import { isRecord } from './outside-values';
import { keepingOf, LISTS } from './storage/keeping';

export interface SpareCopy {
  /** Which storage it was taken from. Another one that lives is left alone. */
  storage: string;
  /** Grows with each copy: the time in epoch ms, unless the clock was set back. */
  number: number;
  /** The disk was full in that run: the engine may have written the mark, and lost what came before it. */
  outranks?: boolean;
  /** The storages whose place this one took, and how far each had come: they may only have been locked for a while. */
  after?: Pick<CopyHead, 'storage' | 'number'>[];
  texts: Record<string, string>;
}

export type CopyHead = Omit<SpareCopy, 'texts'>;

/** Of the texts, on their way to the host. */
export interface CopyPiece {
  /** Empty for the first one of a whole copy: what the host had is no more. */
  key: string;
  /** Null for a key that is gone. */
  text: string | null;
  /** Follows on the piece before. */
  isRest: boolean;
}

/** What a storage knows of its newest copy. */
interface Mark extends CopyHead {
  /** The keys of the lists that it had, and of what it has had for longest. */
  lists: string[];
  /** The keys of its traces. */
  traces?: string[];
}

/** What a page asks the host with. */
export interface Want extends CopyHead {
  /** A list is gone: the engine can lose what is old and keep what is new. */
  isTorn: boolean;
  /** Why the copy that it was given couldn't be put back. */
  problem?: string;
}

export interface Answer {
  /** Null where nothing is lost. */
  copy: SpareCopy | null;
}

/** The storage that all profiles share, as the page's engine gives it. */
interface Storage {
  readonly length: number;
  key(index: number): string | null;
  getItem(key: string): string | null;
  setItem(key: string, text: string): void;
  removeItem(key: string): void;
}

const MARK_KEY = 'selvo_storage_mark';
/** Written once. While it is there, so is what the engine filed long ago. */
const OLDEST_KEY = 'selvo_storage_oldest';
/** For the music page, which tells the listener: when the copy was taken that took a lost library's place. */
const PUT_BACK_KEY = 'selvo_storage_put_back';
/**
 * A trace in each profile. Versions that keep no copies remove this key from the profile that they open, so a trace
 * that is gone tells of one that has run since.
 */
const TRACE_KEY = 'plovik_stats';

const OTHER_PROFILE = /^plovik_p:[^:]*:/;
/** What the sync knew of the lists. Told of lists that aren't those, it would take what is missing for deleted. */
const SYNC_STATE = /^(?:plovik_p:[^:]*:)?plovik_sync_state$/;
/** The account that a profile's library belongs to. */
const OWNER = /^(plovik_p:[^:]*:)?plovik_sync_owner$/;
/** Where a profile keeps the libraries of those who had signed in before. */
const SHELF_KEY = 'plovik_sync_shelf:';
/** How far it had come with the account. */
const SYNC_PROGRESS = /^(?:plovik_p:[^:]*:)?plovik_sync_progress$/;
const PIECE = 32 * 1024;
/** They have to fit into the first bytes of a copy. */
const MOST_FORMER = 3;

export function belongsInCopy(key: string): boolean {
  const { isSignIn, isRemade } = keepingOf(key.replace(OTHER_PROFILE, ''));
  return !isSignIn && !isRemade;
}

/** Whether a whole library may have gone with this change. */
export function endsLibrary(key: string, isGone: boolean): boolean {
  return key === 'plovik_profiles' || (isGone && isList(key));
}

/**
 * Comes before the texts are read: the engine writes in order, so a storage that has the mark has everything that the
 * copy holds. Throws where the storage has no room for it.
 */
export function markForCopy(storage: Storage): CopyHead {
  const before = readMark(storage);
  const head = {
    storage: before?.storage ?? crypto.randomUUID(),
    number: Math.max(Date.now(), (before?.number ?? 0) + 1),
    ...(before?.after && { after: before.after }),
  };
  writeMark(storage, head);
  return head;
}

/** What changed since the copy before, or everything, in pieces that hold nobody up. */
export function* piecesOf(storage: Storage, changed: Iterable<string> | null): Generator<CopyPiece> {
  // Read at once: what changes while the pieces travel belongs to the next copy.
  const texts = [...(changed ?? keysOf(storage))].map((key) => [key, storage.getItem(key)] as const);
  if (!changed) yield { key: '', text: null, isRest: false };
  for (const [key, text] of texts) {
    yield { key, text: text?.slice(0, PIECE) ?? null, isRest: false };
    for (let at = PIECE; text && at < text.length; at += PIECE) {
      yield { key, text: text.slice(at, at + PIECE), isRest: true };
    }
  }
}

/** The same on the other side. */
export function takePiece(texts: SpareCopy['texts'], { key, text, isRest }: CopyPiece): SpareCopy['texts'] {
  if (!key) return {};
  if (text === null) delete texts[key];
  else texts[key] = isRest ? texts[key] + text : text;
  return texts;
}

export function wantOf(storage: Storage): Want {
  const mark = readMark(storage);
  if (!mark) return { storage: '', number: 0, isTorn: false };
  // What such a version wrote and deleted is in no copy, and newer than all of them.
  const isOutdated = mark.traces?.some((key) => storage.getItem(key) === null);
  if (isOutdated) return { storage: mark.storage, number: Number.MAX_SAFE_INTEGER, isTorn: false };
  return { storage: mark.storage, number: mark.number, isTorn: isTorn(storage, mark) };
}

/** Whether the copy holds what the storage has lost. */
export function isWanted(copy: CopyHead, { storage, number, isTorn }: Want): boolean {
  if (!storage) return true;
  if (storage === copy.storage) return isTorn || isNewer(copy, number);
  return copy.after?.some((former) => storage === former.storage && number <= former.number) ?? false;
}

/** Throws where it doesn't fit, and the storage then still counts as lost. */
export function putBack(storage: Storage, copy: SpareCopy): void {
  const mark = readMark(storage);
  const isLoss = !mark || isTorn(storage, mark);
  const isAhead = mark !== null && isNewer(copy, mark.number);
  const changed = newOwners(storage, copy);
  if (isAhead) for (const profile of changed.keys()) signOut(storage, profile);
  const others = isAhead ? new Map<string, string>() : changed;
  const isWhole = isAhead || !(mark || others.size || hasLibrary(storage));
  forgetSync(storage);
  if (isWhole) for (const key of keysOf(storage)) if (!(key in copy.texts)) storage.removeItem(key);
  // The sync's state comes last, so that it never stands beside half a library.
  const texts = Object.entries(copy.texts).sort(
    ([a], [b]) => Number(isSyncState(a)) - Number(isSyncState(b)),
  );
  for (const [key, text] of texts) {
    if (isOfProfile(key) && others.has(profileOf(key)) && !isShelf(key)) continue;
    const own = isWhole ? null : storage.getItem(key);
    // What a torn storage still has may be newer than the copy. One without a mark has a library that was begun
    // elsewhere: by a version that keeps no copies, after it had lost the first, or on another computer.
    if (own === null && (mark || isWhole || !isSyncState(key))) write(storage, key, text);
    else if (own !== null && !mark && (isOfLibrary(key) || key === 'plovik_profiles'))
      write(storage, key, united(own, text));
  }
  for (const [profile, owner] of others) putOnShelf(storage, copy, profile, owner);
  if (isLoss && !others.size) write(storage, PUT_BACK_KEY, String(copy.number));
  // An empty storage takes a name of its own: were the former one still alive somewhere, neither may pass for the
  // other. One that has a name keeps it: the engine can lose what was put back as well, and later copies hold it.
  writeMark(storage, {
    storage: mark?.storage ?? crypto.randomUUID(),
    number: Math.max(copy.number, mark?.number ?? 0) + 1,
    ...(!mark && {
      after: [{ storage: copy.storage, number: copy.number }, ...(copy.after ?? [])].slice(0, MOST_FORMER),
    }),
  });
}

/**
 * The profiles where somebody else has signed in since the copy, with the account that each library in the copy
 * belongs to. Joined, one person's songs would go into the other's account.
 */
function newOwners(storage: Storage, { texts }: SpareCopy): Map<string, string> {
  const owners = Object.entries(texts).filter(([key, owner]) => {
    const now = OWNER.test(key) ? storage.getItem(key) : null;
    return now !== null && now !== owner;
  });
  return new Map(owners.map(([key, owner]) => [profileOf(key), owner]));
}

/** It comes back when its owner signs in again, as after every change of accounts. */
function putOnShelf(storage: Storage, { texts }: SpareCopy, profile: string, owner: string): void {
  const shelf = profile + SHELF_KEY + owner;
  if (storage.getItem(shelf) !== null) return;
  const own = Object.entries(texts)
    .filter(([key]) => isOfProfile(key) && profileOf(key) === profile && !isShelf(key))
    .map(([key, text]) => [key.slice(profile.length), text]);
  write(storage, shelf, JSON.stringify(Object.fromEntries(own)));
}

/** No copy holds a sign-in: the one that is left is of the owner before, whose account would get this library. */
function signOut(storage: Storage, profile: string): void {
  for (const key of ['plovik_sync_account', 'plovik_sync_group']) storage.removeItem(profile + key);
}

/** What its keys begin with: nothing for the first profile. */
const profileOf = (key: string): string => OTHER_PROFILE.exec(key)?.[0] ?? '';
const isOfProfile = (key: string): boolean => !keepingOf(key).ofComputer;
const isList = (key: string): boolean => LISTS.includes(key.replace(OTHER_PROFILE, ''));
const isShelf = (key: string): boolean => key.replace(OTHER_PROFILE, '').startsWith(SHELF_KEY);

/** For a page that gets no copy. What its storage has lost must not be deleted on the listener's other devices too. */
export function goWithoutCopy(storage: Storage): void {
  if (isTorn(storage, readMark(storage))) forgetSync(storage);
}

/** It then exchanges everything once, and takes nothing for deleted. */
function forgetSync(storage: Storage): void {
  for (const key of allKeysOf(storage))
    if (SYNC_STATE.test(key) || SYNC_PROGRESS.test(key)) storage.removeItem(key);
}

function hasLibrary(storage: Storage): boolean {
  return keysOf(storage).some((key) => isOfLibrary(key) && storage.getItem(key) !== '[]');
}

const isSyncState = (key: string): boolean => SYNC_STATE.test(key);

function isOfLibrary(key: string): boolean {
  const { travels } = keepingOf(key.replace(OTHER_PROFILE, ''));
  return travels === 'library' || travels === 'history';
}

/** Each entry once, the storage's own first. */
function united(own: string, lost: string): string {
  const known = new Set<unknown>();
  const entries = [...entriesIn(own), ...entriesIn(lost)].filter((entry) => {
    const id = (isRecord(entry) && entry.id) || JSON.stringify(entry);
    return !known.has(id) && known.add(id);
  });
  return JSON.stringify(entries);
}

function isCache(key: string): boolean {
  const isOurs = key.startsWith('selvo_storage_') || key.endsWith(TRACE_KEY);
  return !isOurs && keepingOf(key.replace(OTHER_PROFILE, '')).isRemade === true;
}

function entriesIn(text: string): unknown[] {
  try {
    const list: unknown = JSON.parse(text);
    return Array.isArray(list) ? list : [];
  } catch {
    return [];
  }
}

/** What is made again by itself gives way. */
function write(storage: Storage, key: string, text: string): void {
  try {
    storage.setItem(key, text);
  } catch {
    for (const one of allKeysOf(storage)) if (isCache(one)) storage.removeItem(one);
    storage.setItem(key, text);
  }
}

function isNewer(copy: CopyHead, number: number): boolean {
  return copy.outranks ? copy.number >= number : copy.number > number;
}

function isTorn(storage: Storage, mark: Mark | null): boolean {
  return mark?.lists.some((key) => storage.getItem(key) === null) ?? false;
}

/** Early versions kept statistics where the trace is now. */
export function dropOldStatistics(storage: Pick<Storage, 'getItem' | 'removeItem'>): void {
  if (!/^\d+$/.test(storage.getItem(TRACE_KEY) ?? '')) storage.removeItem(TRACE_KEY);
}

/** When the copy was taken that took a lost library's place; tells it once. */
export function takePutBack(storage: Pick<Storage, 'getItem' | 'removeItem'>): Date | null {
  const at = storage.getItem(PUT_BACK_KEY);
  if (at === null) return null;
  storage.removeItem(PUT_BACK_KEY);
  return new Date(Number(at));
}

function keysOf(storage: Storage): string[] {
  return allKeysOf(storage).filter(belongsInCopy);
}

function allKeysOf(storage: Storage): string[] {
  return Array.from({ length: storage.length }, (_, index) => storage.key(index) ?? '');
}

function writeMark(storage: Storage, head: CopyHead): void {
  const keys = keysOf(storage);
  const profiles = new Set(['', ...keys.map(profileOf)]);
  const traces = [...profiles].map((profile) => profile + TRACE_KEY);
  const isLeft = (key: string) => {
    try {
      // Another text each time: the engine writes down only what changes, and may lose what it wrote long ago.
      write(storage, key, String(head.number));
      return true;
    } catch {
      return false;
    }
  };
  const lists = keys.filter(isList);
  if (storage.getItem(OLDEST_KEY) !== null || isLeft(OLDEST_KEY)) lists.push(OLDEST_KEY);
  write(storage, MARK_KEY, JSON.stringify({ ...head, traces: traces.filter(isLeft), lists }));
}

function readMark(storage: Storage): Mark | null {
  try {
    const mark = JSON.parse(storage.getItem(MARK_KEY) ?? 'null');
    return mark?.storage && mark.number > 0 && Array.isArray(mark.lists) ? mark : null;
  } catch {
    return null;
  }
}
