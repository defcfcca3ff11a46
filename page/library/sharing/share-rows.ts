/** One song of a shared playlist, as it travels inside the link. */

import type { SongLike } from '../../../shared/songs/track-id';
import { isVideoId } from '../../../shared/songs/video-id';
import type { Track } from '../../../shared/track';

/** `y` refers to a YouTube video by its id; `s` to a SoundCloud track and `u` to any other song, by address. */
export type ShareRow = [
  kind: 'y' | 's' | 'u',
  reference: string,
  title: string,
  artist: string,
  seconds: number,
];

export const MAX_TITLE = 140;
export const MAX_ARTIST = 80;

const ID_IN_ADDRESS = /(?:v=|youtu\.be\/|\/shorts\/|\/embed\/)([\w-]{11})/;
const SOUNDCLOUD = /^https:\/\/(?:(?:www|m)\.)?soundcloud\.com\/\S+$/;
const ANY_ADDRESS = /^https:\/\/\S+$/;

export function isOwnFile(track: SongLike & { isLocal?: boolean }): boolean {
  return track.platform === 'local' || Boolean(track.isLocal);
}

/** Null for a song that nobody else could play. */
export function packTrack(track: SongLike | null | undefined): ShareRow | null {
  if (!track || isOwnFile(track)) return null;
  const url = track.url ?? '';
  const about = [
    cut(track.title, MAX_TITLE),
    cut(track.artist, MAX_ARTIST),
    Math.round(secondsOf(track.duration)),
  ] as const;
  if (track.platform === 'soundcloud' && SOUNDCLOUD.test(url)) return ['s', url, ...about];
  const videoId = [track.id, ID_IN_ADDRESS.exec(url)?.[1]].find(isVideoId);
  if (videoId) return ['y', videoId, ...about];
  return ANY_ADDRESS.test(url) ? ['u', url, ...about] : null;
}

/** A row comes from a stranger and can hold anything. */
export function unpackTrack(row: unknown): Track | null {
  if (!Array.isArray(row)) return null;
  const [kind, reference, title, artist, seconds]: unknown[] = row;
  if (typeof reference !== 'string') return null;
  const about = {
    title: cut(title, MAX_TITLE) || 'Unknown',
    artist: cut(artist, MAX_ARTIST),
    duration: secondsOf(seconds),
  };
  if (kind === 'y') return isVideoId(reference) ? { ...videoOf(reference), ...about } : null;
  const song = { id: reference, url: reference, thumbnail: '', ...about };
  if (kind === 's' && SOUNDCLOUD.test(reference)) return { ...song, platform: 'soundcloud' };
  if (kind !== 'u' || !ANY_ADDRESS.test(reference)) return null;
  const searchQuery = searchIn(reference);
  return { ...song, platform: 'youtube', ...(searchQuery && { searchQuery }) };
}

export function videoOf(id: string): Pick<Track, 'id' | 'platform' | 'url' | 'thumbnail'> {
  return {
    id,
    platform: 'youtube',
    url: `https://www.youtube.com/watch?v=${id}`,
    thumbnail: `https://i.ytimg.com/vi/${id}/hqdefault.jpg`,
  };
}

/** A chart song has a page of search results for an address, and is played by that search. */
function searchIn(address: string): string | null {
  const [page, query] = address.split('?');
  return page === 'https://www.youtube.com/results' ? new URLSearchParams(query).get('search_query') : null;
}

export function cut(text: unknown, length: number): string {
  return String(text ?? '').slice(0, length);
}

function secondsOf(value: unknown): number {
  const seconds = Number(value);
  return Number.isFinite(seconds) && seconds > 0 ? seconds : 0;
}
