import type { Maybe } from '../library/list-of';
import type { Track } from '../track';

type Keyed = Partial<Record<'platform' | 'id' | 'url' | 'title' | 'artist', Maybe<string>>>;

/** A song's key in the listening statistics and in the sync. It is stored, and other devices compare it. */
export function syncedKey(song: Maybe<Keyed>): string {
  if (!song) return '';
  const plain = (text: Maybe<string>) => (text ?? '').trim().toLowerCase();
  return `${song.platform || 'youtube'}:${song.id || song.url || `${plain(song.title)}|${plain(song.artist)}`}`;
}

/** Gives a song another key in place. It keeps the one that it had, under which other devices may know it. */
export function changeKey(song: Track, to: Partial<Pick<Track, 'id' | 'url' | 'platform'>>): void {
  const formerKey = syncedKey(song);
  Object.assign(song, to);
  if (syncedKey(song) !== formerKey) song.formerKey = formerKey;
}
