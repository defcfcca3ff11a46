import type { Track } from './track';

/** A song that recommendations start from. */
export interface Seed {
  artist: string;
  title: string;
  id: string;
  platform: string;
  /** How much it counts among the others; 1 where absent. */
  weight?: number;
}

export type Script = 'Cyrillic' | 'Latin';

export interface VibeRequest {
  /** Newest first. Like the favourites, never recommended. */
  history: readonly Track[];
  favorites: readonly Track[];
  platform?: 'youtube';
  /** Kept within 4 and 16. */
  limit?: number;
  /** The page knows the listener's taste better than a few songs can tell it. */
  clientProfile?: {
    topArtists?: readonly (string | { name: string })[];
    dominantScript?: Script;
    avgDuration?: number | null;
  };
  seeds?: readonly Seed[];
  /** Song identity keys, and artist names. */
  avoid?: { keys: readonly string[]; artists: readonly string[] };
  /** Passes over stored answers. */
  refresh?: boolean;
}

/** The taste that an answer was made for. */
export interface VibeProfile {
  topArtists: string[];
  dominantScript: Script;
  /** Seconds. */
  typicalDuration: number;
  trackCount: number;
}

export interface DiscoverFeed {
  /** iTunes' names, the most played first. */
  genres: string[];
  /** Absent without a history; what is unknown is empty. */
  topArtists?: { name: string; genre: string; picture: string }[];
  sections: DiscoverSection[];
}

export type DiscoverSection =
  | { type: 'artists'; title: string; items: DiscoverArtist[] }
  | { type: 'tracks'; title: string; tracks: Track[]; genre?: string };

export interface DiscoverArtist {
  name: string;
  picture: string;
  /** Related artists only: Deezer's id, and the listener's artist who led to them. */
  id?: string;
  because?: string;
}

export interface HotPicks {
  title: string;
  tracks: Track[];
}
