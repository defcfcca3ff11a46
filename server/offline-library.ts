import { readdir, rm, stat } from 'node:fs/promises';
import type { ServerResponse } from 'node:http';
import path from 'node:path';
import type { OfflineTrack } from '../shared/api';
import { isCacheName, PICTURE_ENDINGS } from '../shared/cache-names';
import type { Platform } from '../shared/track';
import { sendJson, sendText } from './answers';
import type { Call } from './api-server';
import { cleanTrackId, core, ownAddress } from './core';
import { sendPicture } from './pictures/picture-files';
import { CACHE_ENDINGS, findCachedFile, isCachedSong, isUnfinishedCopy } from './songs/song-cache';
import { trackMetadataIndex, writeTrackMetadata } from './state-files';

/** The storage settings' view of the song cache: what is in it, and how it leaves. */

export async function handleCheckCache({ response, query }: Call): Promise<void> {
  const id = cleanTrackId(query.id);
  const cached = Boolean(await findCachedFile(id));
  sendJson(response, 200, { cached, streamUrl: cached ? ownAddress('/api/local-track', { id }) : null });
}

export async function handleOfflineLibrary({ response }: Call): Promise<void> {
  const files = await namesIn(core.cacheDir);
  const pictures = new Set(await namesIn(core.thumbnailsDir));
  const tracks: OfflineTrack[] = [];
  for (const file of files.filter(isCachedSong)) {
    const track = await describe(file, pictures);
    if (track) tracks.push(track);
  }
  const totalBytes = tracks.reduce((sum, { fileSize }) => sum + fileSize, 0);
  sendJson(response, 200, { success: true, count: tracks.length, totalBytes, tracks });
}

async function describe(file: string, pictures: Set<string>): Promise<OfflineTrack | null> {
  const cleanId = path.parse(file).name;
  const known = trackMetadataIndex.get(cleanId) ?? {};
  // A song may be deleted while the list is made.
  const entry = await stat(path.join(core.cacheDir, file)).catch(() => null);
  if (!entry) return null;
  const thumbnail = known.thumbnail || '';
  return {
    id: known.id || cleanId,
    cleanId,
    title: known.title || cleanId,
    artist: known.artist || 'Unknown artist',
    duration: Number(known.duration) || 0,
    thumbnail,
    localThumbnail: pictures.has(`${cleanId}.jpg`)
      ? ownAddress('/api/local-thumbnail', { id: cleanId })
      : thumbnail,
    platform: (known.platform || 'youtube') as Platform,
    fileSize: entry.size,
    lastPlayed: known.lastPlayed || Math.round(entry.mtimeMs),
    analysis: known.analysis || null,
  };
}

export async function handleLocalThumbnail({ response, query }: Call): Promise<void> {
  const file = path.join(core.thumbnailsDir, `${cleanTrackId(query.id)}.jpg`);
  const sent = await sendPicture(response, file, 'public, max-age=31536000');
  if (!sent) sendText(response, 404, 'Thumbnail not cached');
}

export async function handleOfflineDelete({ response, query }: Call): Promise<void> {
  const id = cleanTrackId(query.id);
  const songs = CACHE_ENDINGS.map((ending) => path.join(core.cacheDir, id + ending));
  const removed = await Promise.all(songs.map(remove));
  if (removed.includes(false)) return refuse(response);
  if (id) await remove(path.join(core.thumbnailsDir, `${id}.jpg`));
  if (trackMetadataIndex.delete(id)) writeTrackMetadata();
  sendJson(response, 200, { success: true });
}

export async function handleClearOfflineLibrary({ response }: Call): Promise<void> {
  const kept = new Set<string>();
  for (const file of await namesIn(core.cacheDir)) {
    const isOurs = isCachedSong(file) || isUnfinishedCopy(file);
    if (isOurs && !(await remove(path.join(core.cacheDir, file)))) kept.add(path.parse(file).name);
  }
  for (const file of await namesIn(core.thumbnailsDir)) {
    if (isCacheName(file, PICTURE_ENDINGS)) await remove(path.join(core.thumbnailsDir, file));
  }
  for (const id of trackMetadataIndex.keys()) if (!kept.has(id)) trackMetadataIndex.delete(id);
  writeTrackMetadata();
  if (kept.size) refuse(response);
  else sendJson(response, 200, { success: true });
}

/** A folder that is missing holds nothing. */
function namesIn(dir: string): Promise<string[]> {
  return readdir(dir).catch(() => []);
}

/** Windows keeps a file while a program, the player say, has it open. */
function refuse(response: ServerResponse): void {
  sendJson(response, 500, { success: false, error: 'Some songs could not be deleted' });
}

/** False when the file is still there. */
async function remove(file: string): Promise<boolean> {
  return rm(file, { force: true }).then(
    () => true,
    // Some songs have an address as their id, which is too long to have named a file.
    (error) => error.code === 'ENAMETOOLONG',
  );
}
