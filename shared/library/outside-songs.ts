/**
 * Songs and playlists in the form in which the page stores them, coming from a backup or another device.
 * Only flat fields of a bounded size get in; whoever reads the stored list fills in what is missing.
 */

import { cleanText, isRecord, isStorableAddress } from '../outside-values';
import { isPlatform } from '../songs/sources';

export type StoredFields = Record<string, string | number | boolean>;

export interface StoredPlaylist {
  id: string;
  name: string;
  tracks: StoredFields[];
  [field: string]: StoredFields[string] | StoredFields[];
}

export const LIMITS = {
  fileBytes: 30_000_000,
  /** Other services write a kilobyte and more for each song. */
  exportBytes: 100_000_000,
  playlists: 2000,
  tracksPerPlaylist: 20_000,
  tracks: 200_000,
  keyBytes: 8_000_000,
  totalBytes: 24_000_000,
} as const;

const MAX_FIELDS = 60;
const FIELD_NAME = /^[A-Za-z_]\w{0,39}$/;
const PLAYLIST_ID = /^[\w-]{1,64}$/;
const SONG_ADDRESSES = ['url', 'thumbnail', 'cover', 'image', 'artworkUrl', 'localThumbnail'];

export function cleanStoredTrack(value: unknown): StoredFields | null {
  if (!isRecord(value)) return null;
  const song = cleanFields(Object.entries(value).slice(0, MAX_FIELDS), SONG_ADDRESSES, 2048);
  if (!song.id && !song.title && !song.url) return null;
  if ('platform' in song && !isPlatform(song.platform)) song.platform = 'youtube';
  return song;
}

/** The songs among the first `limit` entries; null for what is no list. */
export function cleanStoredTracks(value: unknown, limit: number): StoredFields[] | null {
  if (!Array.isArray(value)) return null;
  return value
    .slice(0, limit)
    .map(cleanStoredTrack)
    .filter((song) => song !== null);
}

/** Null for what is no list. Every playlist comes out with an id of its own. */
export function cleanStoredPlaylists(value: unknown): StoredPlaylist[] | null {
  if (!Array.isArray(value)) return null;
  const taken = new Set<string>();
  return value
    .slice(0, LIMITS.playlists)
    .filter(isRecord)
    .map(({ id: given, name, tracks, ...others }) => {
      let id = typeof given === 'string' && PLAYLIST_ID.test(given) ? given : newPlaylistId();
      while (taken.has(id)) id = newPlaylistId();
      taken.add(id);
      return {
        id,
        name: cleanText(name, 100) || 'untitled',
        tracks: cleanStoredTracks(tracks, LIMITS.tracksPerPlaylist) ?? [],
        ...cleanFields(Object.entries(others), ['cover'], 2000),
      };
    });
}

export function cleanFields(
  fields: [string, unknown][],
  addresses: string[],
  textLength: number,
): StoredFields {
  const clean: StoredFields = {};
  for (const [name, value] of fields) {
    if (!FIELD_NAME.test(name)) continue;
    if (addresses.includes(name)) {
      if (isStorableAddress(value)) clean[name] = value;
    } else if (typeof value === 'string') clean[name] = value.slice(0, textLength);
    else if (typeof value === 'boolean' || (typeof value === 'number' && Number.isFinite(value)))
      clean[name] = value;
  }
  return clean;
}

export function newPlaylistId(): string {
  return `pl_${Date.now().toString(36)}${Math.random().toString(36).slice(2, 7).padEnd(5, '0')}`;
}
