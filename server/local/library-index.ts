import path from 'node:path';
import { core } from '../core';
import { readJsonFile, writeJsonFile } from '../state-files';

/** One of the listener's own audio files, which the host has copied into the library folder. */
export interface LibraryItem {
  id: string;
  /** Its name in the library folder. */
  file: string;
  ext: string;
  title: string;
  artist: string;
  /** Seconds; 0 until the page has measured it. */
  duration: number;
  /** Epoch ms. */
  addedAt: number;
}

/** By id. The memory is the truth; every change is written through. */
export const libraryIndex = new Map<string, LibraryItem>();

export function loadLibrary(): void {
  libraryIndex.clear();
  for (const [id, value] of Object.entries(readJsonFile(core.libraryPath))) {
    const item = value as LibraryItem | null;
    if (typeof item?.file === 'string') libraryIndex.set(id, { ...item, file: path.basename(item.file) });
  }
}

export function saveLibrary(): void {
  writeJsonFile(core.libraryPath, Object.fromEntries(libraryIndex));
}
