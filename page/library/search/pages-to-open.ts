/** Pages that the library opens and that are still to be built; each line then becomes a re-export from there. */

/** As the catalogue's album search answers it. */
export interface Album {
  id: string;
  title: string;
  artist: string;
  year: string;
  cover: string;
}

/** Null while there is no such page: what would only lead there isn't shown, nor asked for. */
type OpenPage<Of> = ((of: Of) => void) | null;

export const openAlbum: OpenPage<Album> = null;

export const openArtistProfile: OpenPage<string> = null;
