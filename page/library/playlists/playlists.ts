/** The listener's playlists, as they are made and stored. */

import type { Track } from '../../../shared/track';
import { emit } from '../../shell/events';
import type { Playlist } from '../../shell/records';
import { playlistRoom } from '../../shell/rights';
import { state } from '../../shell/state';
import { saveList } from '../../shell/storage/stored-lists';

export function savePlaylists(): boolean {
  const isSaved = saveList('playlists');
  emit('plovik:library');
  return isSaved;
}

export function createPlaylist(
  name: string,
  tracks: readonly Track[] = [],
  cover = '',
  _options: { open?: boolean } = {},
): Playlist | null {
  const trimmed = name.trim();
  if (!trimmed || !playlistRoom()) return null;
  const now = Date.now();
  const random = Math.random().toString(36).slice(2, 7);
  const playlist: Playlist = {
    id: `pl_${now.toString(36)}${random}`,
    name: trimmed,
    tracks: tracks.map((track) => ({ ...track, addedAt: track.addedAt ?? now })),
    ...(cover.trim() && { cover: cover.trim() }),
  };
  state.playlists.push(playlist);
  savePlaylists();
  return playlist;
}
