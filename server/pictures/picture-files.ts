import { randomUUID } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { readFile, rm, stat, writeFile } from 'node:fs/promises';
import type { ServerResponse } from 'node:http';
import { pipeline } from 'node:stream/promises';
import { moveIntoPlace } from '../move-into-place';

export const MIN_PICTURE_BYTES = 500;

/** What a picture is by its first bytes, whatever its name or its host say; null when it is none. */
export function imageContentType(bytes: Buffer): string | null {
  const text = (start: number, end: number) => bytes.toString('latin1', start, end);
  if (bytes.length > 3 && text(0, 2) === '\xff\xd8') return 'image/jpeg';
  if (bytes.length > 8 && text(0, 2) === '\x89P') return 'image/png';
  if (bytes.length > 12 && text(0, 4) === 'RIFF' && text(8, 12) === 'WEBP') return 'image/webp';
  if (bytes.length > 6 && text(0, 3) === 'GIF') return 'image/gif';
  return null;
}

export function readPicture(file: string): Promise<Buffer | null> {
  return readFile(file).catch(() => null);
}

/** Stores a picture so that nobody ever reads half of it. A picture that can't be stored is fetched again. */
export async function storePicture(file: string, bytes: Buffer): Promise<void> {
  const fresh = `${file}.${randomUUID()}`;
  try {
    await writeFile(fresh, bytes);
    await moveIntoPlace(fresh, file);
  } catch {
    await rm(fresh, { force: true });
  }
}

/** Answers with a picture that lies on disk as JPEG; false when it isn't there. */
export async function sendPicture(response: ServerResponse, file: string, caching: string): Promise<boolean> {
  if (!(await stat(file).catch(() => null))) return false;
  response.writeHead(200, { 'Content-Type': 'image/jpeg', 'Cache-Control': caching });
  await pipeline(createReadStream(file), response).catch(() => response.destroy());
  return true;
}
