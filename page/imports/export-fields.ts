/** Export files hold whatever their service wrote, or whatever else was picked by mistake. */

import type { ImportSong } from '../../shared/imports';

/** The first of the values that is a text, trimmed. A title like 1999 may have been written as a number. */
export function firstText(...values: unknown[]): string {
  const texts = values.map((value) =>
    typeof value === 'string' || typeof value === 'number' ? String(value).trim() : '',
  );
  return texts.find(Boolean) ?? '';
}

/** A listening history names a song once for every play, and a song can be liked in two files. */
export function withoutRepeats(songs: readonly ImportSong[]): ImportSong[] {
  const seen = new Set<string>();
  return songs.filter(({ title, artist }) => seen.size < seen.add(`${title}|${artist}`.toLowerCase()).size);
}
