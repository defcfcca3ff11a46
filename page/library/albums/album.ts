import type { PageAlbum } from '../../shell/records';

export function isMix(album: PageAlbum): boolean {
  return album.type === 'Daily Mix';
}
