/**
 * The spare copy of the pages' storage. The engine replaces a database that it can't read by an empty one, and one
 * that was cut off in mid-write by what it held before. The host keeps a copy outside the engine's folder, and gives
 * it back to the first page that finds its storage without its mark, or with an older one.
 */

import { keepingOf } from './storage/keeping';

export interface SpareCopy {
  /** Which storage it was taken from. Another one that lives is left alone. */
  storage: string;
  /** Grows with each copy: the time in epoch ms, unless the clock was set back. */
  number: number;
  /** The disk was full in that run: the engine may have written the mark, and lost what came before it. */
  outranks?: boolean;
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
  /** The keys of the lists that it had. */
  lists: string[];
}

/** What a page asks the host with. */
export interface Want extends CopyHead {
  /** A list is gone: the engine can lose what is old and keep what is new. */
  isTorn: boolean;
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
/** For the music page, which tells the listener: when the copy was taken that took a lost library's place. */
const PUT_BACK_KEY = 'selvo_storage_put_back';

/** Their keys go only with a whole library. */
const LIST = /^(?:plovik_p:[^:]*:)?varnoli_(?:favorites|playlists|history)$/;
const OTHER_PROFILE = /^plovik_p:[^:]*:/;
const PIECE = 32 * 1024;
export function belongsInCopy(key: string): boolean {
  const { isSignIn, isRemade } = keepingOf(key.replace(OTHER_PROFILE, ''));
  return !isSignIn && !isRemade;
}

/** Whether a whole library may have gone with this change. */
export function endsLibrary(key: string, isGone: boolean): boolean {
  return key === 'plovik_profiles' || (isGone && LIST.test(key));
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
  return { storage: mark?.storage ?? '', number: mark?.number ?? 0, isTorn: isTorn(storage, mark) };
}

/** Whether the copy holds what the storage has lost. */
export function isWanted(copy: CopyHead, { storage, number, isTorn }: Want): boolean {
  if (!storage) return true;
  return storage === copy.storage && (isTorn || isNewer(copy, number));
}

/** Throws where it doesn't fit, and the storage then still counts as lost. */
export function putBack(storage: Storage, copy: SpareCopy): void {
  const mark = readMark(storage);
  const isLoss = !mark || isTorn(storage, mark);
  const isWhole = !mark || isNewer(copy, mark.number);
  // What a torn storage still has may be newer than the copy.
  const texts = Object.entries(copy.texts).filter(([key]) => isWhole || storage.getItem(key) === null);
  if (isWhole) for (const key of keysOf(storage)) storage.removeItem(key);
  for (const [key, text] of texts) storage.setItem(key, text);
  if (isLoss) storage.setItem(PUT_BACK_KEY, String(copy.number));
  // An empty storage takes a name of its own: were the former one still alive somewhere, neither may pass for the
  // other. One that has a name keeps it: the engine can lose what was put back as well, and later copies hold it.
  writeMark(storage, {
    storage: mark?.storage ?? crypto.randomUUID(),
    number: Math.max(copy.number, mark?.number ?? 0) + 1,
  });
}

function isNewer(copy: CopyHead, number: number): boolean {
  return copy.outranks ? copy.number >= number : copy.number > number;
}

function isTorn(storage: Storage, mark: Mark | null): boolean {
  return mark?.lists.some((key) => storage.getItem(key) === null) ?? false;
}

/** When the copy was taken that took a lost library's place; tells it once. */
export function takePutBack(storage: Pick<Storage, 'getItem' | 'removeItem'>): Date | null {
  const at = storage.getItem(PUT_BACK_KEY);
  if (at === null) return null;
  storage.removeItem(PUT_BACK_KEY);
  return new Date(Number(at));
}

function keysOf(storage: Storage): string[] {
  const keys = Array.from({ length: storage.length }, (_, index) => storage.key(index) ?? '');
  return keys.filter(belongsInCopy);
}

function writeMark(storage: Storage, head: CopyHead): void {
  storage.setItem(
    MARK_KEY,
    JSON.stringify({ ...head, lists: keysOf(storage).filter((key) => LIST.test(key)) }),
  );
}

function readMark(storage: Storage): Mark | null {
  try {
    const mark = JSON.parse(storage.getItem(MARK_KEY) ?? 'null');
    return mark?.storage && mark.number > 0 && Array.isArray(mark.lists) ? mark : null;
  } catch {
    return null;
  }
}
