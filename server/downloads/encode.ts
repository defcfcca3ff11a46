import { open } from 'node:fs/promises';
import type { IncomingMessage } from 'node:http';
import path from 'node:path';
import type { SavedFile } from '../../shared/api';
import { sendJson } from '../answers';
import type { Call } from '../api-server';
import { log } from '../core';
import { inWorkshop, type Workshop } from './download-folder';
import { type Encoding, encodeSong, readEncoding } from './encoding';
import { dropRawFile } from './raw-files';

const MAX_BYTES = 500 * 1024 * 1024;

class Refusal extends Error {
  constructor(
    readonly status: number,
    message: string,
  ) {
    super(message);
  }
}

/** Saves the sound that the page sends, cut and in the format that the listener chose. */
export async function handleEncode({ request, response, query }: Call): Promise<void> {
  const encoding = readEncoding({
    ...query,
    title: query.title || 'untitled',
    artist: query.artist || 'unknown artist',
  });
  const leaving = new AbortController();
  response.once('close', () => leaving.abort());
  try {
    const saved = await inWorkshop((workshop) => encode(request, encoding, workshop, leaving.signal)).finally(
      () => dropRawFile(query.name),
    );
    sendJson(response, 200, { success: true, ...saved });
  } catch (error) {
    const { message } = error as Error;
    sendJson(response, error instanceof Refusal ? error.status : 500, { success: false, error: message });
  }
}

async function encode(
  request: IncomingMessage,
  encoding: Encoding,
  { folder, keep }: Workshop,
  signal: AbortSignal,
): Promise<SavedFile> {
  const sound = path.join(folder, 'received');
  await receive(request, sound);
  const file = await encodeSong({ sound }, encoding, folder, signal).catch((error: Error) => {
    if (!signal.aborted) log('error', `Encode failure: ${encoding.title} (${error.message})`);
    throw error;
  });
  return keep(file, encoding);
}

/** Reads to the end even what can't be kept: a client hears no answer while it still sends. */
async function receive(request: IncomingMessage, file: string): Promise<void> {
  let size = 0;
  let refusal: Refusal | undefined;
  const handle = await open(file, 'w');
  try {
    for await (const piece of request) {
      size += piece.length;
      if (size > MAX_BYTES) refusal ??= new Refusal(413, 'The sound exceeds the limit of 500 MB');
      if (refusal) continue;
      await handle.appendFile(piece).catch((error: Error) => {
        refusal = new Refusal(400, error.message);
      });
    }
  } finally {
    await handle.close();
  }
  if (refusal) throw refusal;
}
