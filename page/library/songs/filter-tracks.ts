import { normalizeSearch } from '../../../shared/songs/search-text';
import type { Track } from '../../../shared/track';
import { remembering } from '../../shell/remembering';
import { Tm, type TranslatableMessage } from '../../shell/words';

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

/** First the songs called as was typed, then those whose title begins so: "Song 12", "Song 120", "10 Song 120". */
export function closestFirst(found: readonly Track[], query: string): Track[] {
  const [same, beginning, others]: [Track[], Track[], Track[]] = [[], [], []];
  for (const track of found) {
    const title = folded(track.title);
    if (title === query) same.push(track);
    else (title.startsWith(query) ? beginning : others).push(track);
  }
  return [...same, ...beginning, ...others];
}

/** The query has been through `normalizeSearch`. */
function matchesTrackQuery({ title, artist }: Track, query: string): boolean {
  return folded(title).includes(query) || folded(artist).includes(query);
}
