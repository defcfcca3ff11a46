import { sendText } from '../answers';
import { sendFileWithRange } from '../file-range';
import type { Served } from '../handler';
import { findCachedFile } from './song-cache';

/** Plays a song from the song cache. */
export async function handleLocalTrack(call: Served<'GET /api/local-track'>): Promise<void> {
  const file = await findCachedFile(call.query.id ?? '');
  if (!file) return sendText(call.response, 404, 'File not found in local cache');
  if (!(await sendFileWithRange(call, file))) sendText(call.response, 500, 'Error reading local file');
}
