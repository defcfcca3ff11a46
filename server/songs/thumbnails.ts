import { access, rename, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { core, isSafeMediaUrl } from '../core';
import { guardedFetch, readBody } from '../outside/guarded-fetch';

const MIN_BYTES = 500;
const MAX_BYTES = 8 * 1024 * 1024;
const LIMIT_MS = 15_000;

/** Keeps a cached song's picture beside it, as it was fetched; gives its path, or null. */
export async function cacheThumbnailToDisk(cleanId: string, address: string): Promise<string | null> {
  if (!cleanId || !isSafeMediaUrl(address)) return null;
  const file = path.join(core.thumbnailsDir, `${cleanId}.jpg`);
  try {
    await access(file);
    return file;
  } catch {
    // Not there yet.
  }
  try {
    const answer = await guardedFetch(address, { signal: AbortSignal.timeout(LIMIT_MS) });
    const picture = await readBody(answer, MAX_BYTES);
    if (answer.status < 200 || answer.status > 299 || !picture || picture.length <= MIN_BYTES) return null;
    // In one step: half a picture would never be fetched again.
    await writeFile(`${file}.part`, picture);
    await rename(`${file}.part`, file);
    return file;
  } catch {
    return null;
  }
}
