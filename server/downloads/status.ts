import { listField } from '../answers';
import type { Asked, Reply } from '../handler';
import { findCachedFile } from '../songs/song-cache';
import { findDownloadedFile, getDownloadsDir } from './download-folder';

const MOST_SONGS = 500;

/** Tells of each song in a list whether it is on this device already. */
export async function handleDownloadedStatus(
  asked: Asked<'POST /api/downloaded-status'>,
): Reply<'POST /api/downloaded-status'> {
  const body = await asked.body();
  const songs = listField(body, 'tracks').slice(0, MOST_SONGS);
  const dir = getDownloadsDir();
  const downloaded = await Promise.all(songs.map((song) => isOnDevice(song, dir, Boolean(body.filesOnly))));
  return { success: true, downloaded };
}

async function isOnDevice(song: unknown, dir: string, filesOnly: boolean): Promise<boolean> {
  const { id, title, artist } = (song ?? {}) as Record<string, unknown>;
  if (await findDownloadedFile(textOf(title), textOf(artist), dir)) return true;
  return !filesOnly && Boolean(await findCachedFile(textOf(id)));
}

function textOf(value: unknown): string {
  return typeof value === 'string' ? value : '';
}
