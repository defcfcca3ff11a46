import { el } from '../../shell/elements';
import { on } from '../../shell/events';
import { leavePage } from '../../shell/layout/views';
import { openAlbum } from './album-page';
import { setUpAlbumSongs } from './album-songs';
import { setUpMixRating } from './mix-rating';
import { setUpSavedAlbums } from './saved-albums';

export function setUpAlbums(): void {
  el.btnBackAlbum?.addEventListener('click', leavePage);
  on('plovik:open-album', (album) => void openAlbum(album));
  setUpAlbumSongs();
  setUpMixRating();
  setUpSavedAlbums();
}
