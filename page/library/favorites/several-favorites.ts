/** Many songs into the favourites, or out of them, in one write. */

import type { Track } from '../../../shared/track';
import { state } from '../../shell/state';
import { tellStorageFull } from '../../shell/storage/stored-lists';
import { saveFavorites, showFavorites, stampAddedAt } from './favorites';
import { SongIndex } from './same-song';

/** The last one ends up on top. Answers how many were new there; null where the storage had no room for them. */
export function addFavorites(tracks: readonly Track[]): number | null {
  const known = new SongIndex(state.favorites);
  const added = tracks.flatMap((track) => {
    if (known.same(track).length) return [];
    known.add(track);
    return [stampAddedAt(track)];
  });
  if (!added.length) return 0;
  return replaceFavorites([...added.reverse(), ...state.favorites]) ? added.length : null;
}

/** Where the storage has no room, it says so, keeps the old list and answers false. */
export function replaceFavorites(tracks: Track[]): boolean {
  const before = state.favorites;
  state.favorites = tracks;
  const isSaved = saveFavorites();
  if (!isSaved) {
    state.favorites = before;
    tellStorageFull();
  }
  showFavorites();
  return isSaved;
}
