import { createHash } from 'node:crypto';
import { closeSync, mkdirSync, openSync, readFileSync, readSync, statSync, writeFileSync } from 'node:fs';
import { appendFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { CopyHead, SpareCopy } from '../../shared/spare-copy';
import { isRecord } from '../folders/json-file';

/** The first line of a file. The texts follow as JSON, and then nothing but spaces. */
interface Head extends CopyHead {
  /** Of the texts, in bytes. */
  length: number;
  hash: string;
}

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
  #writing: string | undefined;

  constructor(private readonly folder: string) {
    this.#files = [join(folder, 'library-1.copy'), join(folder, 'library-2.copy')];
  }

  /** Of the copies that were begun, whole or not. */
  heads(): Head[] {
    return this.#files.flatMap((file) => readHead(firstBytes(file)) ?? []);
  }

  /** The newest that is whole. */
  newest(): SpareCopy | null {
    let newest: SpareCopy | null = null;
    for (const file of this.#files) {
      const copy = readCopy(file);
      if (!copy || copy.number <= (newest?.number ?? 0)) continue;
      newest = copy;
      this.#newest = file;
    }
    return newest;
  }

  async write(copy: SpareCopy): Promise<void> {
    const file = this.#other(this.#newestFile());
    this.#writing = file;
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

  /** For the last moment of the application, which may come in the middle of a write. */
  writeAtOnce(copy: SpareCopy): void {
    const file = this.#other(this.#writing ?? this.#newestFile());
    writeFileSync(file, this.#filling(file, toBytes(copy)), IN_PLACE);
    this.#newest = file;
  }

  #newestFile(): string | undefined {
    if (!this.#newest) this.newest();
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

function readCopy(file: string): SpareCopy | null {
  try {
    const bytes = readFileSync(file);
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
  try {
    const opened = openSync(file, 'r');
    try {
      readSync(opened, bytes);
    } finally {
      closeSync(opened);
    }
  } catch {
    // There is none yet, or it can't be read: no head either way.
  }
  return bytes;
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
