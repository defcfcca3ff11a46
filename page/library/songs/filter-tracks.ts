import { normalizeSearch } from '../../../shared/songs/search-text';
import type { Track } from '../../../shared/track';
import { Tm, type TranslatableMessage } from '../../shell/words';
import { remembering } from '../remembering';

const folded = remembering(normalizeSearch);

/** The songs whose title or artist holds what was typed into a list's own search box. */
export function filterTracks(tracks: readonly Track[], typed: string | undefined): readonly Track[] {
  const query = normalizeSearch(typed);
  if (!query) return tracks;
  return tracks.filter((track) => matchesTrackQuery(track, query));
}

export function foundAmong(found: readonly Track[], all: readonly Track[]): TranslatableMessage {
  return Tm(all.length === 1 ? '{0} of 1 track' : '{0} of {1} tracks', [found.length, all.length]);
}

/** The query has been through `normalizeSearch`. */
export function matchesTrackQuery({ title, artist }: Track, query: string): boolean {
  return folded(title).includes(query) || folded(artist).includes(query);
}
