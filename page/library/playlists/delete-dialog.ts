import { closeModal, openModal } from '../../shell/dialogs';
import { byId } from '../../shell/elements';
import { state } from '../../shell/state';
import { I18N } from '../../shell/words';
import { currentPlaylist } from './playlists';
import { deleteCurrentPlaylist } from './removing';

export function setUpDeleteDialog(): void {
  const dialog = byId('delete-playlist-modal');
  let askedFor = '';
  byId('btn-delete-playlist')?.addEventListener('click', () => {
    const playlist = currentPlaylist();
    if (!playlist) return;
    askedFor = playlist.id;
    I18N.text(byId('delete-playlist-msg'), 'Delete playlist "{0}"?', [playlist.name]);
    openModal(dialog);
  });
  byId('btn-cancel-delete-playlist')?.addEventListener('click', () => closeModal(dialog));
  byId('btn-confirm-delete-playlist')?.addEventListener('click', () => {
    closeModal(dialog);
    // A shared link may have opened another playlist behind the dialog.
    if (state.currentPlaylistId === askedFor) deleteCurrentPlaylist();
  });
}
