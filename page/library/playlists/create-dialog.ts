/** "Create playlist": an empty one, or one for the songs that are being added. */

import type { Track } from '../../../shared/track';
import { closeModal } from '../../shell/dialogs';
import { byId, el } from '../../shell/elements';
import { stampAddedAt } from '../../shell/favorites/favorites';
import { openWithName, whenNamed } from '../../shell/widgets/name-dialog';
import { sayAdded, songsMissingIn } from './adding';
import { openPlaylistDetail } from './playlist-page';
import { createPlaylist } from './playlists';

let tracksForNewPlaylist: readonly Track[] = [];

export function openCreatePlaylistModal(): void {
  openCreatePlaylistFor([]);
}

export function openCreatePlaylistFor(tracks: readonly Track[]): void {
  tracksForNewPlaylist = tracks;
  byId('create-import-bar')?.classList.toggle('hidden', tracks.length > 0);
  openWithName(el.createPlaylistModal, byId('new-playlist-input', 'input'), '');
}

function create(name: string): void {
  if (!tracksForNewPlaylist.length) {
    const playlist = createPlaylist(name);
    if (playlist) openPlaylistDetail(playlist.id);
    return;
  }
  const withId = tracksForNewPlaylist.filter(({ id }) => id);
  const songs = songsMissingIn([], withId).map(stampAddedAt);
  const playlist = createPlaylist(name, songs);
  if (playlist) sayAdded(songs.length, playlist);
}

export function setUpCreateDialog(): void {
  const close = () => closeModal(el.createPlaylistModal);
  el.btnNewPlaylist?.addEventListener('click', openCreatePlaylistModal);
  whenNamed(
    el.createPlaylistModal,
    byId('new-playlist-input', 'input'),
    byId('btn-confirm-new-playlist'),
    create,
  );
  byId('btn-cancel-new-playlist')?.addEventListener('click', close);
  // Each of them opens the dialog of its import.
  for (const source of byId('create-import-bar')?.querySelectorAll('button') ?? []) {
    source.addEventListener('click', close);
  }
}
