import { existsSync } from 'node:fs';
import { copyFile, mkdir, readdir, rmdir, stat, unlink } from 'node:fs/promises';
import { join } from 'node:path';

/** What the application itself keeps in the data folder; everything else there belongs to the listener. */
export const PLOVIK_DATA_ENTRIES = [
  'tracks',
  'custom-lyrics',
  'lyrics',
  'thumbnails',
  'library',
  'bin',
  'plugins',
  'logs',
  'metadata.json',
  'library.json',
  'startup.json',
  'spotify-auth.enc',
  'lastfm-auth.enc',
  '.ploviktutorial',
];

/** On Windows and macOS it lies in the default data folder, where the next start looks for it. */
const neverMoved = 'config.json';

/** Every copied file, with what it was like when it was copied. */
export type Copies = Map<string, string>;

/** Copies the named entries, with everything below them. Links stay where they are. */
export async function copyDirContents(source: string, target: string, only?: string[]): Promise<Copies> {
  const copies: Copies = new Map();
  await mkdir(target, { recursive: true });
  for (const entry of await entriesOf(source, only)) {
    const from = join(source, entry.name);
    const to = join(target, entry.name);
    if (entry.isDirectory()) {
      for (const [file, state] of await copyDirContents(from, to)) copies.set(file, state);
    } else if (entry.isFile()) {
      try {
        const state = await fileState(from);
        await copyFile(from, to);
        copies.set(from, state);
      } catch (error) {
        // A draft that the application has finished meanwhile: the clean-up takes it along under its new name.
        if (existsSync(from)) throw error;
      }
    }
  }
  return copies;
}

/**
 * Deletes what `copyDirContents` copied. The application goes on writing during a move, so a file that
 * changed since its copy is copied again first; what can't be copied or deleted stays.
 */
export async function removeDirContents(
  source: string,
  target: string,
  copies: Copies,
  only?: string[],
): Promise<void> {
  await mkdir(target, { recursive: true });
  for (const entry of await entriesOf(source, only)) {
    const from = join(source, entry.name);
    const to = join(target, entry.name);
    try {
      if (entry.isDirectory()) {
        await removeDirContents(from, to, copies);
        await rmdir(from);
      } else if (entry.isFile()) {
        await copyWhileChanging(from, to, copies);
        await unlink(from);
      }
    } catch {
      // The rest of the folder can still go.
    }
  }
}

async function copyWhileChanging(from: string, to: string, copies: Copies): Promise<void> {
  for (let state = await fileState(from); copies.get(from) !== state; state = await fileState(from)) {
    await copyFile(from, to);
    copies.set(from, state);
  }
}

async function entriesOf(dir: string, only?: string[]) {
  const entries = await readdir(dir, { withFileTypes: true });
  return entries.filter(({ name }) => name !== neverMoved && (!only || only.includes(name)));
}

async function fileState(path: string): Promise<string> {
  const { size, mtimeMs } = await stat(path);
  return `${size} ${mtimeMs}`;
}
