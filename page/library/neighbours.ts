/** Pages that the library opens and that are still to be built; each line then becomes a re-export from there. */

/** As the catalogue's album search answers it. */
export interface Album {
  id: string;
  title: string;
  artist: string;
  year: string;
  cover: string;
}

export function openAlbum(_album: Album): void {}

export function openArtistProfile(_name: string): void {}
