/** Correcting the title and artist of the playing song. */

import type { Track } from '../../../shared/track';
import { closeModal, openModal } from '../../shell/dialogs';
import { byId } from '../../shell/elements';
import { emit } from '../../shell/events';
import { state } from '../../shell/state';
import { saveList, tellStorageFull } from '../../shell/storage/stored-lists';
import { showToast } from '../../shell/toasts';
import { T, Tm } from '../../shell/words';
import { isSameId, setHistory } from '../queue/histories';
import { scheduleQueueSave } from '../queue/queue-store';
import { updateNowPlayingUI } from './now-playing';
import { sendStateToServer } from './outward';

const dialog = () => byId('rename-track-modal');
const fields = () => [byId('rename-track-title', 'input'), byId('rename-track-artist', 'input')] as const;

function openTrackRenameDialog(): void {
  const [title, artist] = fields();
  if (title) title.value = state.currentTrack?.title ?? '';
  if (artist) artist.value = state.currentTrack?.artist ?? '';
  openModal(dialog());
  title?.focus();
}

function saveTrackName(): void {
  closeModal(dialog());
  const track = state.currentTrack;
  if (!track) return;
  const [titleField, artistField] = fields();
  const title = titleField?.value.trim() || T('Untitled track');
  const artist = artistField?.value.trim() || 'Unknown artist';
  const isNewArtist = artist !== track.artist;
  const rename = (songs: Track[]) => {
    for (const song of songs) {
      song.title = title;
      song.artist = artist;
      if (!isNewArtist) continue;
      // They belong to the artist they came with.
      delete song.artistId;
      delete song.leadArtist;
    }
    return songs.length > 0;
  };
  const isTrack = (song: Track) => isSameId(song, track);

  rename([track]);
  updateNowPlayingUI(track);
  if (rename(state.history.filter(isTrack))) setHistory(state.history);
  const isKept = !rename(state.favorites.filter(isTrack)) || saveList('favorites');
  if (rename(state.queue.filter(isTrack))) scheduleQueueSave();
  emit('plovik:song-renamed', track);
  sendStateToServer();
  if (isKept) showToast(Tm('Track info updated'));
  else tellStorageFull();
}

export function setUpRename(): void {
  byId('btn-edit-current-track')?.addEventListener('click', openTrackRenameDialog);
  byId('btn-cancel-rename-track')?.addEventListener('click', () => closeModal(dialog()));
  byId('btn-confirm-rename-track')?.addEventListener('click', saveTrackName);
  for (const field of fields()) {
    field?.addEventListener('keydown', (event) => {
      if (event.key !== 'Enter') return;
      // Else the key would also press the button that gets the focus back.
      event.preventDefault();
      saveTrackName();
    });
  }
}
