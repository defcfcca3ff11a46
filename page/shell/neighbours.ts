/**
 * What the player interface asks of rooms that are still to be built. Each function stands in until then;
 * its line becomes a re-export from there.
 */

import type { Track } from '../../shared/track';
import { songsToJson } from '../player/queue/stored-songs';
import { emit } from './events';
import type { Playlist, QueuedTrack } from './records';
import { state } from './state';

// page/library

export function savePlaylists(): void {
  localStorage.setItem('varnoli_playlists', songsToJson(state.playlists));
  emit('plovik:library');
}

/** Whether the account may have one more playlist; says so itself where it may not. */
export function playlistRoom(): boolean {
  return true;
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

export function openPlaylistDetail(_id: string): void {}

/** Where "Add to queue" puts a song: before the first one that the player added by itself. */
export function ownQueueEnd(queue: readonly QueuedTrack[], index: number): number {
  if (queue[index]?._auto) return queue.length;
  const firstAuto = queue.findIndex((track, at) => at > index && track._auto);
  return firstAuto === -1 ? queue.length : firstAuto;
}

// page/imports

/** Finds playable recordings of songs known by title, artist and duration alone. */
export function matchSpotifyTracks(
  _songs: readonly Partial<Track>[],
  _onProgress?: (done: number, total: number) => void,
): Promise<Track[]> {
  return Promise.resolve([]);
}

// page/look

export function updateCustomBg(): void {}
