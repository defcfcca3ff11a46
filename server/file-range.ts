import { type FileHandle, open } from 'node:fs/promises';
import path from 'node:path';
import { pipeline } from 'node:stream/promises';
import type { Call } from './api-server';

const TYPES: Record<string, string> = {
  '.mp3': 'audio/mpeg',
  '.wav': 'audio/wav',
  '.flac': 'audio/flac',
  '.opus': 'audio/ogg; codecs=opus',
  '.ogg': 'audio/ogg',
  '.oga': 'audio/ogg',
  '.m4a': 'audio/mp4',
  '.aac': 'audio/aac',
  '.webm': 'audio/webm',
  '.weba': 'audio/webm',
};

interface Range {
  start: number;
  /** The last byte, inclusive. */
  end: number;
}

/** Answers with an audio file, or the part of it that the player asks for; false when there is no file. */
export async function sendFileWithRange(
  { request, response }: Pick<Call, 'request' | 'response'>,
  file: string,
): Promise<boolean> {
  const handle = await open(file).catch(() => null);
  const found = await handle?.stat();
  if (!handle || !found?.isFile()) {
    await handle?.close();
    return false;
  }
  const { size } = found;
  const asked = request.headers.range;
  const isPart = asked !== undefined && /^bytes=/i.test(asked);
  const range = isPart ? readRange(asked, size) : { start: 0, end: size - 1 };
  response.setHeader('Accept-Ranges', 'bytes');
  if (!range) {
    await handle.close();
    response.writeHead(416, { 'Content-Range': `bytes */${size}` }).end();
    return true;
  }
  const { start, end } = range;
  if (isPart) response.setHeader('Content-Range', `bytes ${start}-${end}/${size}`);
  response.writeHead(isPart ? 206 : 200, {
    'Content-Type': TYPES[path.extname(file).toLowerCase()] ?? 'audio/mpeg',
    'Content-Length': end - start + 1,
  });
  if (request.method === 'HEAD' || size === 0) {
    await handle.close();
    response.end();
  } else {
    await stream(handle, range, response);
  }
  return true;
}

async function stream(handle: FileHandle, range: Range, response: Call['response']): Promise<void> {
  try {
    await pipeline(handle.createReadStream(range), response);
  } catch {
    // The player has left, which it does at every seek, or the promised length can't be met any more.
    response.destroy();
  }
}

/** The first range that is asked for, or null when the file holds nothing of it. */
function readRange(asked: string, size: number): Range | null {
  const [, first = '', last = ''] = /^bytes=\s*(\d*)\s*-\s*(\d*)/i.exec(asked) ?? [];
  if (!first && !last) return null;
  const start = first ? Number(first) : Math.max(0, size - Number(last));
  const end = first && last ? Math.min(Number(last), size - 1) : size - 1;
  return start <= end ? { start, end } : null;
}
