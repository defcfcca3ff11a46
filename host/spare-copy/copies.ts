import { createHash } from 'node:crypto';
import {
  closeSync,
  mkdirSync,
  openSync,
  readFileSync,
  readSync,
  renameSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { appendFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { isRecord } from '../../shared/outside-values';
import type { CopyHead, SpareCopy } from '../../shared/spare-copy';

/** The first line of a file. The texts follow as JSON, and then nothing but spaces. */
interface Head extends CopyHead {
  /** Of the texts, in bytes. */
  length: number;
  hash: string;
}

interface Found {
  copy: SpareCopy | null;
  file?: string;
  /** Why a file that is there can't be read just now. It may hold a newer one. */
  problem?: unknown;
}

/** None that is cut off in mid-write takes both. */
export const BOTH_DAMAGED = new Error('Both spare copies are damaged');

const MAX_HEAD = 500;
const LEAST_GROWTH = 64 * 1024;
/** What is told as written lies on the disk. */
const IN_PLACE = { flag: 'r+', flush: true };

/**
 * The two newest copies. Each new one is written over the older, in the room that its file has already: so a full
 * disk takes it too, and one that is cut off in mid-write leaves the whole one beside it.
 */
export class SpareCopies {
  readonly #files: readonly [string, string];
  #newest: string | undefined;
  #writing: { file: string; copy: SpareCopy } | undefined;

  constructor(readonly folder: string) {
    this.#files = [join(folder, 'library-1.copy'), join(folder, 'library-2.copy')];
  }

  /** The newest whole one of those that count. */
  newest(counts: (head: CopyHead) => boolean = () => true): Found {
    const found: Found = { copy: null };
    let damaged = 0;
    for (const file of this.#files) {
      try {
        // Mostly none counts, and the first bytes are enough to know.
        const head = readHead(firstBytes(file));
        const copy = head && counts(head) ? readCopy(readFileSync(file)) : null;
        if (copy && copy.number > (found.copy?.number ?? 0)) Object.assign(found, { copy, file });
        if (!head || (!copy && counts(head))) damaged++;
      } catch (error) {
        if (!isMissing(error)) found.problem = error;
      }
    }
    if (damaged === this.#files.length) found.problem = BOTH_DAMAGED;
    return found;
  }

  async write(copy: SpareCopy): Promise<void> {
    const file = this.#other(this.#newestFile());
    this.#writing = { file, copy };
    try {
      const text = toBytes(copy);
      await writeFile(file, this.#filling(file, text), IN_PLACE);
      this.#newest = file;
      // The next copies have to find their room on a disk that is full by then.
      for (const one of this.#files) await widen(one, text.length + Math.max(LEAST_GROWTH, text.length / 4));
    } finally {
      this.#writing = undefined;
    }
  }

  /**
   * For the last moment of the application, which may come in the middle of a write. If that is of the same copy, it
   * is written once more to the same place, and the whole one beside it stays for a power cut.
   */
  writeAtOnce(copy: SpareCopy): void {
    const begun = this.#writing;
    const file = begun?.copy === copy ? begun.file : this.#other(begun?.file ?? this.#newestFile());
    writeFileSync(file, this.#filling(file, toBytes(copy)), IN_PLACE);
    this.#newest = file;
  }

  /** For a library that goes on without them. They stay on the disk, under another name. */
  putAside(): void {
    renameSync(this.folder, `${this.folder}-${Date.now()}`);
    this.#newest = undefined;
  }

  #newestFile(): string | undefined {
    this.#newest ??= this.newest().file;
    return this.#newest;
  }

  #other(file: string | undefined): string {
    return file === this.#files[0] ? this.#files[1] : this.#files[0];
  }

  /** Nothing of what the file held before may stay behind the text. */
  #filling(file: string, text: Buffer): Buffer {
    mkdirSync(this.folder, { recursive: true, mode: 0o700 });
    writeFileSync(file, '', { flag: 'a', mode: 0o600 });
    const bytes = Buffer.alloc(Math.max(statSync(file).size, text.length), ' ');
    text.copy(bytes);
    return bytes;
  }
}

async function widen(file: string, least: number): Promise<void> {
  const size = statSync(file, { throwIfNoEntry: false })?.size ?? 0;
  if (size >= least) return;
  // Some more, so that not every copy has to.
  const missing = Math.ceil(least) + LEAST_GROWTH - size;
  await appendFile(file, Buffer.alloc(missing, ' '), { mode: 0o600 }).catch(() => {});
}

function toBytes({ texts, ...copy }: SpareCopy): Buffer {
  const body = Buffer.from(JSON.stringify(texts));
  const head: Head = { ...copy, length: body.length, hash: hashOf(copy, body) };
  return Buffer.concat([Buffer.from(`${JSON.stringify(head)}\n`), body]);
}

function readCopy(bytes: Buffer): SpareCopy | null {
  try {
    const head = readHead(bytes);
    const start = bytes.indexOf('\n') + 1;
    const body = bytes.subarray(start, start + (head?.length ?? 0));
    if (!head) return null;
    const { length, hash, ...copy } = head;
    if (hashOf(copy, body) !== hash) return null;
    return { ...copy, texts: JSON.parse(body.toString()) };
  } catch {
    return null;
  }
}

function firstBytes(file: string): Buffer {
  const bytes = Buffer.alloc(MAX_HEAD);
  const opened = openSync(file, 'r');
  try {
    readSync(opened, bytes);
  } finally {
    closeSync(opened);
  }
  return bytes;
}

function isMissing(error: unknown): boolean {
  return error instanceof Error && 'code' in error && error.code === 'ENOENT';
}

function readHead(bytes: Buffer): Head | null {
  try {
    const head: unknown = JSON.parse(bytes.subarray(0, Math.min(MAX_HEAD, bytes.indexOf('\n'))).toString());
    const isHead = isRecord(head) && typeof head.storage === 'string' && Number.isSafeInteger(head.number);
    return isHead ? (head as unknown as Head) : null;
  } catch {
    return null;
  }
}

function hashOf({ storage, number, outranks }: CopyHead, body: Buffer): string {
  return createHash('sha256')
    .update(JSON.stringify([storage, number, outranks]))
    .update(body)
    .digest('hex');
}
