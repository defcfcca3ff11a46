import { byId } from '../../shell/elements';
import { on } from '../../shell/events';
import { leavePage } from '../../shell/layout/views';
import { state } from '../../shell/state';
import { follow } from '../../shell/storage/settings';
import { openAlbum } from './album-page';
import { setUpAlbumSongs } from './album-songs';
import { setUpMixRating } from './mix-rating';
import { setUpSavedAlbums } from './saved-albums';

export function setUpAlbums(): void {
  byId('btn-back-album')?.addEventListener('click', leavePage);
  follow('searchAlbums', (isOn) => {
    if (!isOn && state.currentView === 'album') leavePage();
  });
  on('plovik:open-album', (album) => void openAlbum(album));
  setUpAlbumSongs();
  setUpMixRating();
  setUpSavedAlbums();
}
