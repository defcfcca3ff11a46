/** Brings lists that older versions stored up to date: every song knows when it was added. */

import { isRecord } from '../shell/base';
import { state } from '../shell/state';
import { dedupeFavoriteTracks } from './favorites/same-song';
import { backfillAddedAt } from './songs/track-sort';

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
