import { fold, nameKey } from '../names';
import { listOf, type Maybe } from './list-of';

/** An album as the listener saved it; the stored list holds the newest first. */
export interface SavedAlbum {
  id: string;
  title: string;
  artist: string;
  cover: string;
  type: string;
  year: string | number;
  trackCount: number;
  /** Epoch ms. */
  savedAt: number;
  /** The catalogue it came from, given again when its songs are fetched. */
  source?: string;
}

/** An album as any page holds it. */
export interface AlbumRecord {
  id?: string | number | undefined;
  title?: string | undefined;
  artist?: string | undefined;
  cover?: string | undefined;
  type?: string | undefined;
  year?: string | number | undefined;
  trackCount?: number | undefined;
  source?: string | undefined;
  /** The songs, once the album page has loaded them. */
  _tracks?: readonly unknown[] | undefined;
}

/** One album can carry other ids in other countries' catalogues, so title and artist count as well. */
export function sameAlbum(a: Maybe<AlbumRecord>, b: Maybe<AlbumRecord>): boolean {
  if (!a || !b) return false;
  if (a.id && b.id && String(a.id) === String(b.id)) return true;
  const title = fold(a.title);
  return title !== '' && title === fold(b.title) && nameKey(a.artist) === nameKey(b.artist);
}

export function isAlbumSaved(list: Maybe<readonly SavedAlbum[]>, album: Maybe<AlbumRecord>): boolean {
  return listOf(list).some((saved) => sameAlbum(saved, album));
}

export function albumEntry(album: AlbumRecord, now = Date.now()): SavedAlbum {
  return {
    id: album.id ? String(album.id) : '',
    title: album.title || '',
    artist: album.artist || '',
    cover: album.cover || '',
    type: album.type || 'Album',
    year: album.year || '',
    trackCount: Number(album.trackCount) || album._tracks?.length || 0,
    savedAt: now,
    ...(album.source ? { source: album.source } : {}),
  };
}

export function toggleSavedAlbum(
  list: Maybe<readonly SavedAlbum[]>,
  album: AlbumRecord,
  now = Date.now(),
): { list: SavedAlbum[]; saved: boolean } {
  const albums = listOf(list);
  const others = albums.filter((saved) => !sameAlbum(saved, album));
  if (others.length < albums.length) return { list: others, saved: false };
  return { list: [albumEntry(album, now), ...albums], saved: true };
}
