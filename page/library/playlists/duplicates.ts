/** Songs that stand in a playlist more than once. */

import { SongSet } from '../../../shared/songs/song-set';
import type { Track } from '../../../shared/track';
import { byId, el } from '../../shell/elements';
import type { Playlist } from '../../shell/records';
import { showToast } from '../../shell/toasts';
import { I18N, Tn } from '../../shell/words';
import { currentPlaylist, savePlaylists } from './playlists';

/** The first copy of every song, in one pass: it runs whenever a playlist's page is drawn. */
export function dedupeTracks(tracks: readonly Track[]): Track[] {
  return [...new SongSet(tracks).songs];
}

export function renderPlaylistDuplicateButton({ tracks }: Playlist): void {
  const count = tracks.length - dedupeTracks(tracks).length;
  el.btnDedupePlaylist?.classList.toggle('hidden', count === 0);
  I18N.text(byId('btn-dedupe-playlist-label'), count === 1 ? 'Remove 1 duplicate' : 'Remove {0} duplicates', [
    count,
  ]);
}

export function removePlaylistDuplicates(): void {
  const playlist = currentPlaylist();
  if (!playlist) return;
  const kept = dedupeTracks(playlist.tracks);
  const count = playlist.tracks.length - kept.length;
  if (!count) return;
  playlist.tracks = kept;
  if (!savePlaylists()) return;
  showToast(Tn(count, 'Removed 1 duplicate', 'Removed {0} duplicates'));
}
