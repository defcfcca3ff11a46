/** Makes a file of one song: its sound is fetched here and handed to the server, which cuts, encodes and saves it. */

import type { DownloadResult, FileChoice } from '../../../shared/api';
import { isSameTrack } from '../../../shared/songs/track-id';
import type { Track } from '../../../shared/track';
import { lookupByQuery, needsLookup } from '../../player/stream/lookup';
import { api, apiUrl } from '../../shell/api';
import { el } from '../../shell/elements';
import { state } from '../../shell/state';

/** What the listener has chosen. */
export type SongFile = Omit<FileChoice, 'title' | 'artist'>;

/** Answers where the file lies. Fails with words for the listener, or once the signal fires. */
export async function saveSongAsFile(track: Track, file: SongFile, signal: AbortSignal): Promise<string> {
  const sound = await loadSound(track, signal);
  const result = sound ? await encode(track, file, sound, signal) : await letServerFetch(track, file, signal);
  if (!result.success) throw new Error(result.error || 'Failed to encode');
  const { directory, filename } = result;
  return directory ? `${directory}/${filename}` : filename;
}

/** The sound goes as it came: decoded, a song would take a hundred times its room in here. */
async function encode(
  { title, artist }: Track,
  file: SongFile,
  body: Blob,
  signal: AbortSignal,
): Promise<DownloadResult> {
  const query = { title: title || 'untitled', artist: artist || 'unknown artist', ...file };
  const response = await fetch(apiUrl('/api/encode', query), { method: 'POST', body, signal });
  const answer = await response.text();
  try {
    return JSON.parse(answer);
  } catch {
    return { success: false, error: answer || 'Server error' };
  }
}

function letServerFetch(track: Track, file: SongFile, signal: AbortSignal): Promise<DownloadResult> {
  const { url, id, title, artist } = track;
  return api('GET /api/download', { query: { url, id, title, artist, ...file }, signal });
}

// ---- Where the sound comes from

/** Null for a song that can't be had in one piece: the server then fetches it in its own way. */
async function loadSound(track: Track, signal: AbortSignal): Promise<Blob | null> {
  const playing = addressInPlayer(track);
  // It may have expired while the song was paused.
  const heard = playing && (await load(playing, signal).catch(() => null));
  signal.throwIfAborted();
  if (heard) return heard;
  const address = await findAddress(track, signal);
  return address ? load(address, signal) : null;
}

function addressInPlayer(track: Track): string {
  const { src } = el.nativeAudio;
  return isSameTrack(track, state.currentTrack) && !src.startsWith('blob:') && !isSavedFile(src) ? src : '';
}

async function findAddress(track: Track, signal: AbortSignal): Promise<string | null> {
  const { title, artist } = track;
  const recording = needsLookup(track) ? await lookupByQuery(track).catch(() => null) : track;
  signal.throwIfAborted();
  if (!recording) return null;
  const { id, url, platform, duration } = recording;
  if (platform === 'local' && id) return apiUrl('/api/library-file', { id });
  if (id) {
    const copy = await api('GET /api/check-cache', { query: { id }, signal }).catch(() => null);
    signal.throwIfAborted();
    if (copy?.cached) return apiUrl('/api/local-track', { id });
  }
  // As a song that may play next: the one that plays keeps its priority.
  const query = { url, id, platform: platform || 'youtube', title, artist, duration, next: '1' } as const;
  const stream = await api('GET /api/stream-info', { query, signal });
  if (!stream.success) throw new Error(stream.error || 'Failed to locate track audio stream');
  if (stream.isHls || stream.isDownload) return null;
  return stream.isLocal ? stream.streamUrl : (stream.proxyUrl ?? stream.streamUrl);
}

/** A new file isn't made from an older one: each time the sound would lose a little. */
function isSavedFile(address: string): boolean {
  return address.includes('/api/downloaded-track?');
}

async function load(address: string, signal: AbortSignal): Promise<Blob> {
  const isOwn = ['127.0.0.1', 'localhost'].includes(new URL(address).hostname);
  const source = isOwn ? address : apiUrl('/api/audio-proxy', { url: address });
  // Through the cache it would wait for the player, which reads the same address only as fast as it plays.
  const response = await fetch(source, { signal, cache: 'no-store' });
  if (!response.ok) throw new Error(`Failed to load audio (${response.status})`);
  return response.blob();
}
