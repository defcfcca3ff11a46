import type { Maybe } from '../library/list-of';

type Keyed = Partial<Record<'platform' | 'id' | 'url' | 'title' | 'artist', Maybe<string>>>;

/** A song's key in the listening statistics and in the sync. It is stored, and other devices compare it. */
export function trackKey(song: Maybe<Keyed>): string {
  if (!song) return '';
  const plain = (text: Maybe<string>) => (text ?? '').trim().toLowerCase();
  return `${song.platform || 'youtube'}:${song.id || song.url || `${plain(song.title)}|${plain(song.artist)}`}`;
}
