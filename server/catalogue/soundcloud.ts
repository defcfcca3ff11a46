import type { Track } from '../../shared/track';
import { cacheSearchResult, fetchWithTimeout, log, searchCache } from '../core';
import { origins } from '../outside/origins';
import type { Priority } from '../stream/ytdlp-queue';
import { type FlatEntry, trackOfEntry } from './flat-entry';
import { forgetSoundcloudClientId, soundcloudClientId } from './soundcloud-client-id';
import {
  isRefusal,
  type SoundcloudTrack,
  searchSoundcloudApi,
  soundcloudTrackPlayable,
} from './soundcloud-search';
import { searchThroughYtDlp } from './ytdlp-search';

const MOST_IDS = 50;

function fetchApi(address: string): Promise<Response> {
  return fetchWithTimeout(address, { headers: { 'User-Agent': 'Mozilla/5.0' } }, 8000);
}

/** Which of the songs play whole; null when SoundCloud doesn't say. Only the first 50 are asked for. */
export async function soundcloudPlayableIds(ids: readonly string[]): Promise<Set<string> | null> {
  if (ids.length === 0) return new Set();
  try {
    const clientId = await soundcloudClientId();
    const asked = ids.slice(0, MOST_IDS).join(',');
    const answer = await fetchApi(`${origins.soundcloudApi}/tracks?ids=${asked}&client_id=${clientId}`);
    if (isRefusal(answer)) forgetSoundcloudClientId(clientId);
    const tracks = answer.ok ? ((await answer.json()) as SoundcloudTrack[]) : null;
    if (!Array.isArray(tracks)) return null;
    return new Set(tracks.filter(soundcloudTrackPlayable).map((track) => String(track.id)));
  } catch {
    return null;
  }
}

/** SoundCloud's own search; yt-dlp's, at the price of a process, when that fails. */
export async function soundcloudFlatSearch(
  query: string,
  limit: number,
  priority: Priority,
  reason: string,
): Promise<{ entries: FlatEntry[] }> {
  try {
    const entries = await searchSoundcloudApi(query, limit, {
      fetch: fetchApi,
      clientId: soundcloudClientId,
      resetClientId: forgetSoundcloudClientId,
    });
    return { entries };
  } catch (error) {
    const message = error instanceof Error ? error.message : String(error);
    log('warn', `SoundCloud api search failed, using yt-dlp: ${message.slice(0, 200)}`);
  }
  const search = { timeoutMs: 18_000, priority, reason };
  return { entries: await searchThroughYtDlp(`scsearch${limit}:${query}`, search) };
}

/**
 * Leaves out what SoundCloud calls unplayable. Without its answer all stay: a song that turns out not to play
 * is looked for on YouTube then.
 */
export async function dropUnplayable(entries: readonly FlatEntry[]): Promise<FlatEntry[]> {
  const isUntested = ({ playable, id }: FlatEntry) => !playable && /^\d+$/.test(String(id));
  const playable = await soundcloudPlayableIds(entries.filter(isUntested).map(({ id }) => String(id)));
  return entries.filter((entry) => !playable || !isUntested(entry) || playable.has(String(entry.id)));
}

/** SoundCloud Go+ previews last exactly half a minute and only ever play that. */
const isPreview = ({ duration }: FlatEntry) => !!duration && duration >= 29.5 && duration <= 30.5;

async function findSongs(query: string, limit: number, priority: Priority): Promise<Track[]> {
  const { entries } = await soundcloudFlatSearch(query, limit, priority, 'soundcloud-search');
  const whole = await dropUnplayable(entries.filter((entry) => !isPreview(entry)));
  return whole.map((entry) => trackOfEntry(entry, 'soundcloud'));
}

/** Songs on SoundCloud that play whole; an empty list after any failure. Searches for the same share one run. */
export function searchSoundcloud(query: string, limit = 14, priority: Priority = 'normal'): Promise<Track[]> {
  const key = `sc:${limit}:${query.trim().toLowerCase()}`;
  const known = searchCache.get(key) as Track[] | Promise<Track[]> | undefined;
  if (known) return Promise.resolve(known);
  const search: Promise<Track[]> = findSongs(query, limit, priority)
    .catch(() => [])
    .then((songs) => {
      if (songs.length > 0) cacheSearchResult(key, songs);
      else if (searchCache.get(key) === search) searchCache.delete(key);
      return songs;
    });
  searchCache.set(key, search);
  return search;
}
