import path from 'node:path';
import { core } from '../core';
import { readableFields, readJsonFile, replaceJsonFile } from '../state-files';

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

const BLANK = { file: '', ext: '', title: '', artist: '', duration: 0, addedAt: 0 };

const TYPES = {
  id: ['string'],
  file: ['string'],
  ext: ['string'],
  title: ['string'],
  artist: ['string'],
  duration: ['number', 'string'],
  addedAt: ['number'],
};

/** By id; always what the file holds, so that nothing is shown that the next start would lack. */
export const libraryIndex = new Map<string, LibraryItem>();

export function loadLibrary(): void {
  libraryIndex.clear();
  for (const [id, value] of Object.entries(readJsonFile(core.libraryPath))) {
    const item = { ...BLANK, id, ...readableFields<LibraryItem>(value, TYPES) };
    if (item.file) libraryIndex.set(id, { ...item, file: path.basename(item.file) });
  }
}

/** Adds or replaces items. Fails, and changes nothing, when the file can't be written. */
export function storeInLibrary(items: LibraryItem[]): void {
  const entries = items.map((item) => [item.id, item] as const);
  replaceJsonFile(core.libraryPath, Object.fromEntries([...libraryIndex, ...entries]));
  for (const [id, item] of entries) libraryIndex.set(id, item);
}

/** Fails, and changes nothing, when the file can't be written. */
export function dropFromLibrary(id: string): void {
  replaceJsonFile(core.libraryPath, Object.fromEntries([...libraryIndex].filter(([other]) => other !== id)));
  libraryIndex.delete(id);
}
