/**
 * The songs that the listener has removed. A copy of one can be left behind, here where its file couldn't be deleted, or
 * where a move of the music folder was cut off: neither may bring the song back.
 */

import { rmSync } from 'node:fs';
import path from 'node:path';
import { readJsonFile, writeJsonFile } from '../state-files';

const REMOVED_LIST = 'removed.json';
const MOST = 5000;

interface Copy {
  file: string;
  addedAt: number;
}

/** By their files, with the time at which each had been added: the same song added anew is another copy. */
export function readRemoved(dataDir: string): Map<string, unknown> {
  return new Map(Object.entries(readJsonFile(path.join(dataDir, REMOVED_LIST))));
}

export function noteRemoved(dataDir: string, { file, addedAt }: Copy): void {
  const removed = readRemoved(dataDir);
  removed.delete(file);
  write(dataDir, [...removed, [file, addedAt]]);
}

/** These are in the library. */
export function forgetRemoved(dataDir: string, listed: Iterable<Copy>): void {
  const removed = readRemoved(dataDir);
  const before = removed.size;
  for (const { file } of listed) removed.delete(file);
  if (removed.size !== before) write(dataDir, [...removed]);
}

/** Whatever is left of them here. */
export function deleteRemoved(dataDir: string): void {
  for (const file of readRemoved(dataDir).keys()) {
    try {
      if (file === path.basename(file)) rmSync(path.join(dataDir, 'library', file), { force: true });
    } catch {
      // Another program holds it: the next start tries again.
    }
  }
}

function write(dataDir: string, removed: [string, unknown][]): void {
  writeJsonFile(path.join(dataDir, REMOVED_LIST), Object.fromEntries(removed.slice(-MOST)));
}
