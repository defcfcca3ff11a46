/** What the album routes have in common: their memory, and their words for a catalogue that is away. */

import type { ServerResponse } from 'node:http';
import type { Album } from '../../../shared/artists-and-albums';
import { sendJson } from '../../answers';
import { log } from '../../core';
import { albumCache, getAlbumCache, setAlbumCache } from '../album-cache';

/** Whoever asks while the lookup runs shares its outcome. Neither a failure nor null is kept. */
export async function remembered<Value>(key: string, lookUp: () => Promise<Value>): Promise<Value> {
  const entry = albumCache.get(key);
  const known = entry instanceof Promise ? entry : getAlbumCache(key);
  if (known) return known as Value | Promise<Value>;
  const running = lookUp();
  albumCache.set(key, running);
  try {
    const value = await running;
    if (value) setAlbumCache(key, value);
    return value;
  } finally {
    if (albumCache.get(key) === running) albumCache.delete(key);
  }
}

export function sendUnavailable(response: ServerResponse, error: unknown): void {
  log('warn', 'Album service unavailable', error);
  sendJson(response, 502, { success: false, error: 'Album service unavailable' });
}

export function sendAlbums(response: ServerResponse, found: Promise<Album[]> | Album[]): Promise<void> {
  return Promise.resolve(found).then(
    (albums) => sendJson(response, 200, { success: true, albums }),
    (error) => sendUnavailable(response, error),
  );
}
