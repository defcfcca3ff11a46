/**
 * Another writer changed stored settings or lists (a linked device, a ready-made look, a restored library):
 * the page takes them over without a restart.
 */

import { emit } from '../events';
import { rereadFavorites } from '../favorites/favorites';
import { state } from '../state';
import { rereadSettings } from './settings';
import { LIST_KEYS, readPlaylists, readSongs } from './stored-songs';

const followers: { keys: readonly string[]; run: () => void }[] = [];

/** For features that show or remember what these keys hold. Runs once, however many of them changed. */
export function whenReloaded(keys: readonly string[], run: () => void): void {
  followers.push({ keys, run });
}

export function reloadFromStorage(keys: readonly string[]): void {
  if (keys.includes(LIST_KEYS.playlists)) state.playlists = readPlaylists();
  if (keys.includes(LIST_KEYS.favorites)) rereadFavorites();
  if (keys.includes(LIST_KEYS.history)) state.history = readSongs(LIST_KEYS.history);

  rereadSettings(keys);
  for (const follower of followers) {
    if (follower.keys.some((key) => keys.includes(key))) follower.run();
  }
  if (keys.includes(LIST_KEYS.playlists) || keys.includes(LIST_KEYS.favorites)) emit('plovik:library');
}
