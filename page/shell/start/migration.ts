/** Brings lists that older versions stored up to date: every song knows when it was added. */

import { dedupeFavoriteTracks } from '../../library/favorites/same-song';
import { backfillAddedAt } from '../../library/songs/track-sort';
import { isRecord } from '../base';
import { state } from '../state';

/** Writes only what really changed. */
export function migrateAddedAt(): void {
  const favorites = backfillAddedAt(dedupeFavoriteTracks(state.favorites), true);
  if (favorites !== state.favorites) {
    state.favorites = favorites;
    localStorage.setItem('varnoli_favorites', JSON.stringify(favorites));
  }

  let isChanged = false;
  for (const playlist of state.playlists) {
    if (!isRecord(playlist) || !Array.isArray(playlist.tracks)) continue;
    const tracks = backfillAddedAt(playlist.tracks, false);
    if (tracks === playlist.tracks) continue;
    playlist.tracks = tracks;
    isChanged = true;
  }
  if (isChanged) localStorage.setItem('varnoli_playlists', JSON.stringify(state.playlists));
}
