import type { AlbumRecord } from '../../../shared/library-rules';
import type { Track } from '../../../shared/track';

/** What the album page opens: an album of the catalogue, a saved one, or a Daily Mix. */
export interface PageAlbum extends AlbumRecord {
  /** A mix's covers; four make its sleeve. */
  gridCovers?: readonly string[] | undefined;
  /** A mix's songs, which play as they are. */
  tracks?: readonly Track[] | undefined;
  /** The artists that a mix was made from. */
  mixArtists?: readonly string[] | undefined;
}

export function isMix(album: PageAlbum): boolean {
  return album.type === 'Daily Mix';
}
