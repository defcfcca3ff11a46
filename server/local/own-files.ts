import { readdir, rm, stat } from 'node:fs/promises';
import path from 'node:path';
import type { Failure } from '../../shared/api';
import { extensionOf } from '../../shared/audio-file-check';
import type { Track } from '../../shared/track';
import { type Fields, isFields, listField, numberField, sendText, textField } from '../answers';
import { core, log, ownAddress } from '../core';
import { sendFileWithRange } from '../file-range';
import { type Asked, failure, type Reply, type Served, type WithStatus } from '../handler';
import {
  COPIED_FILE,
  dropFromLibrary,
  type LibraryItem,
  libraryIndex,
  storeInLibrary,
} from './library-index';
import { localCoverPath, queueLocalCovers } from './own-covers';
import { findNames, namesFrom, UNKNOWN, UNTITLED } from './own-names';

/** Answers the listener's own songs, newest first; covers still to be found appear in a later answer. */
export async function handleLibrary(): Reply<'GET /api/library'> {
  await findNames();
  const items = [...libraryIndex.values()].sort((a, b) => (b.addedAt || 0) - (a.addedAt || 0));
  const pictures = new Set(await readdir(core.thumbnailsDir).catch(() => []));
  queueLocalCovers(items.map(({ id }) => id));
  return items.map(({ id, title, artist, duration }): Track => {
    const hasCover = pictures.has(path.basename(localCoverPath(id) ?? ''));
    const thumbnail = hasCover ? ownAddress('/api/local-cover', { id }) : '';
    const names = { title: title || UNTITLED, artist: artist || UNKNOWN };
    return { id, platform: 'local', ...names, duration: Number(duration) || 0, thumbnail, url: '' };
  });
}

export async function handleLibraryAdd(
  asked: Asked<'POST /api/library-add'>,
): Reply<'POST /api/library-add'> {
  const given = listField(await asked.body(), 'items').filter(isFields);
  // One time for all: an album's songs keep their order in the list.
  const now = Date.now();
  const items = await Promise.all(given.map((addition) => itemFrom(addition, now)));
  const added = items.filter((item) => item !== null);
  try {
    if (added.length) storeInLibrary(added);
  } catch (error) {
    await removeUnlisted(added);
    return unsaved(error);
  }
  return { success: true, count: added.length };
}

/** Deletes those copies that no song of the library plays from. */
async function removeUnlisted(items: LibraryItem[]): Promise<void> {
  const listed = new Set([...libraryIndex.values()].map(({ file }) => file));
  for (const { file } of items) {
    if (!listed.has(file)) await rm(path.join(core.libraryDir, file), { force: true }).catch(() => {});
  }
}

/** In the system's own words, by which the page knows a full disk. */
function unsaved(error: unknown): WithStatus<Failure> {
  log('error', "library.json can't be written", error);
  return failure(500, (error as Error).message);
}

async function itemFrom({ id, file, name, ext }: Fields, addedAt: number): Promise<LibraryItem | null> {
  if (typeof id !== 'string' || !id || id === '__proto__') return null;
  if (typeof file !== 'string' || !COPIED_FILE.test(file)) return null;
  const found = await stat(path.join(core.libraryDir, file)).catch(() => null);
  if (!found?.isFile()) return null;
  const names = namesFrom(typeof name === 'string' ? name : '');
  return {
    id,
    file,
    ext: typeof ext === 'string' && ext ? ext : extensionOf(file),
    ...names,
    duration: 0,
    addedAt,
  };
}

/** The page measures how long a song is: it can read every format that it plays. */
export async function handleLibraryUpdate(
  asked: Asked<'POST /api/library-update'>,
): Reply<'POST /api/library-update'> {
  const body = await asked.body();
  const item = libraryIndex.get(textField(body, 'id'));
  const duration = numberField(body, 'duration');
  try {
    if (item && duration !== undefined) storeInLibrary([{ ...item, duration }]);
  } catch (error) {
    return unsaved(error);
  }
  return { success: true };
}

export async function handleLibraryRemove(
  asked: Asked<'POST /api/library-remove'>,
): Reply<'POST /api/library-remove'> {
  const item = libraryIndex.get(textField(await asked.body(), 'id') || (asked.query.id ?? ''));
  if (item) {
    try {
      dropFromLibrary(item.id);
    } catch (error) {
      return unsaved(error);
    }
    await removeUnlisted([item]);
  }
  return { success: true };
}

export async function handleLibraryFile(call: Served<'GET /api/library-file'>): Promise<void> {
  const item = libraryIndex.get(call.query.id ?? '');
  const sent = item && (await sendFileWithRange(call, path.join(core.libraryDir, item.file)));
  if (!sent) sendText(call.response, 404, 'File not found in library');
}
