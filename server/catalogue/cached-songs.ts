import type { Track } from '../../shared/track';
import { findCachedFile } from '../songs/song-cache';

/** Tells for each song whether it plays from the song cache. */
export function markCached(songs: readonly Track[]): Promise<Track[]> {
  return Promise.all(
    songs.map(async (song) => ({ ...song, isCached: (await findCachedFile(song.id)) !== null })),
  );
}
