export interface Artist {
  /** The number by which the catalogues know the artist. */
  id: number;
  name: string;
  /** YouTube's two channels: the artist's own, and the one made from the catalogue. */
  channel: string;
  topic: string;
  genre: string;
  fans: number;
  picture: string;
}

export interface Album {
  id: number;
  title: string;
  artist: Artist;
  cover: string;
  day: string;
  genre: string;
  songs: Song[];
}

export interface Song {
  id: number;
  title: string;
  artists: Artist[];
  album: Album;
  no: number;
  seconds: number;
  isExplicit: boolean;
  /** The tone, in Hz, by which a test hears that it is this recording. */
  pitch: number;
}

/** A video on YouTube or a track on SoundCloud. */
export interface Upload {
  /** Eleven characters on YouTube, digits on SoundCloud. */
  id: string;
  title: string;
  by: { name: string; channel: string };
  /** A song of the catalogue, an artist's own video, or anything else that somebody uploaded. */
  kind: 'song' | 'video' | 'other';
  song: Song;
  seconds: number;
  pitch: number;
  plays: number;
  /**
   * Who gets to hear it. YouTube: "login" is refused to the player interface but not to yt-dlp, "gone" to
   * both. SoundCloud: "preview" plays 30 seconds, "encrypted" nothing.
   */
  access: 'open' | 'login' | 'gone' | 'preview' | 'encrypted';
}

export interface Catalogue {
  artists: Artist[];
  albums: Album[];
  songs: Song[];
  /** Everything on YouTube and on SoundCloud: the songs, and what people make of them. */
  videos: Upload[];
  tracks: Upload[];
}

export const credit = (song: Song): string => song.artists.map((artist) => artist.name).join(', ');
