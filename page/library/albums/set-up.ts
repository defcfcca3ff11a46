import { el } from '../../shell/elements';
import { leavePage } from '../../shell/layout/views';
import { setUpAlbumSongs } from './album-songs';
import { setUpMixRating } from './mix-rating';
import { setUpSavedAlbums } from './saved-albums';

export function setUpAlbums(): void {
  el.btnBackAlbum?.addEventListener('click', leavePage);
  setUpAlbumSongs();
  setUpMixRating();
  setUpSavedAlbums();
}
