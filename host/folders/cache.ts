import { readdir, stat, unlink } from 'node:fs/promises';
import { join } from 'node:path';
import { session } from 'electron';
import type { CacheSize } from '../../shared/bridge/records';
import { isCacheName, PICTURE_ENDINGS } from '../../shared/cache-names';
import { dataDir } from './platform';

const cachedFiles = { tracks: ['.opus', '.webm', '.m4a', '.mp3'], thumbnails: PICTURE_ENDINGS };

export async function cacheSize(): Promise<CacheSize> {
  const sizes = await Promise.all((await listCachedFiles()).map(sizeOf));
  const web = await session.defaultSession.getCacheSize().catch(() => 0);
  return { audio: sizes.reduce((sum, size) => sum + size, 0), web };
}

/** Each step goes on after a failure of the one before. */
export async function clearCache(): Promise<true> {
  const pages = session.defaultSession;
  await pages.clearCache().catch(() => {});
  await pages.clearStorageData({ storages: ['serviceworkers', 'cachestorage'] }).catch(() => {});
  for (const file of await listCachedFiles()) await unlink(file).catch(() => {});
  return true;
}

export async function listCachedFiles(data = dataDir()): Promise<string[]> {
  const found = Object.entries(cachedFiles).map(async ([folder, endings]) => {
    const entries = await readdir(join(data, folder), { withFileTypes: true }).catch(() => []);
    return entries
      .filter((entry) => entry.isFile() && isCacheName(entry.name, endings))
      .map(({ name }) => join(data, folder, name));
  });
  return (await Promise.all(found)).flat();
}

async function sizeOf(file: string): Promise<number> {
  return stat(file).then(
    ({ size }) => size,
    () => 0,
  );
}
