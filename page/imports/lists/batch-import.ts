/** A whole library at once: its liked songs become favourites, its playlists new playlists. */

import type { ImportSong } from '../../../shared/imports';
import type { Track } from '../../../shared/track';
import { openPlaylistDetail } from '../../library/playlists/playlist-page';
import { state } from '../../shell/state';
import { Tf } from '../../shell/words';
import { failIfUnanswered, matchPart, type OnProgress } from './matching';
import { addImportedTracks, type ImportedPlaylist, mergeIntoFavorites, NEW_PLAYLIST } from './saving';

export interface Library<Song = ImportSong> {
  likes: readonly Song[];
  playlists: readonly ImportedPlaylist<Song>[];
}

export function countSongs({ likes, playlists }: Library<unknown>): number {
  return playlists.reduce((sum, { tracks }) => sum + tracks.length, likes.length);
}

/** Answers the closing message. `unavailable` counts the playlists that Spotify wouldn't give. */
export async function importLibrary(
  library: Library,
  onProgress: OnProgress,
  unavailable = 0,
): Promise<string> {
  const total = countSongs(library);
  let [done, found, errors] = [0, 0, 0];
  const match = async (songs: readonly ImportSong[]): Promise<Track[]> => {
    const matches = await matchPart(songs, (more) => onProgress(done + more, total));
    done += songs.length;
    found += matches.length;
    errors += matches.failStats.errors;
    return matches;
  };

  mergeIntoFavorites(await match(library.likes));
  // None is made before all are matched: a second attempt after a failure would make the first ones twice.
  const playlists: ImportedPlaylist[] = [];
  for (const list of library.playlists) playlists.push({ ...list, tracks: await match(list.tracks) });
  failIfUnanswered(errors, total);
  const refused = playlists.filter((list) => addImportedTracks(NEW_PLAYLIST, list, { open: false }) === null);
  const newest = state.playlists.at(-1);
  if (newest && refused.length < playlists.length) openPlaylistDetail(newest.id);

  const notes = [
    importedOf(found, total),
    unavailable && Tf('{0} Spotify playlists unavailable', [unavailable]),
    refused.length && Tf('{0} playlists not created (free account limit)', [refused.length]),
  ];
  return notes.filter(Boolean).join('; ');
}

export function importedOf(found: number, total: number): string {
  const imported = Tf('Imported {0} tracks', [found]);
  return found < total ? `${imported} ${Tf('({0} skipped)', [total - found])}` : imported;
}
