export const LISTS = ['watchlist', 'favorites', 'watched', 'cont'] as const;
export type ListName = (typeof LISTS)[number];

/** An entry of one of the site's lists. Merges compare its JSON text, so the order of the fields matters. */
export interface AnimeItem {
  url: string;
  title: string;
  cover?: string;
  id?: number;
  alt_name?: string;
  lastEpisode?: number;
  episode?: number;
  language?: string;
  season?: string;
  flag?: string;
  /** When the episode was watched. */
  timestamp?: number;
}

/** In seconds; `updatedAt` in epoch milliseconds. */
export interface AnimePosition {
  time: number;
  duration: number;
  updatedAt: number;
}

/** Anime id → season → furthest episode. */
export type Progress = Record<string, Record<string, number>>;

export type Dated<Value> = [time: number, value: Value];

/** What devices and the account merge. In a list, 0 means "removed at that time". */
export interface AnimeRecord {
  l: Record<ListName, Record<string, Dated<AnimeItem | 0>>>;
  p: Progress;
  q: Record<string, Dated<AnimePosition>>;
}

/** What the site holds, or should hold. Lists run from the newest entry. */
export interface AnimeSiteSnapshot extends Record<ListName, AnimeItem[]> {
  p: Progress;
  q: Record<string, AnimePosition>;
}

/** What the site should write, as long as it still holds the snapshot whose hash is `from`. */
export interface AnimeWriteBack {
  id: string;
  from: string;
  data: AnimeSiteSnapshot;
}

/** The listener's colours, as CSS. */
export interface AnimeColours {
  scheme: string;
  background: string;
  plate: string;
  ink: string;
  faintInk: string;
  accent: string;
  onAccent: string;
}

/** What the music page hands to the site. */
export interface AnimeLook {
  colours: AnimeColours;
  save: AnimeWriteBack | null;
  isPrivate: boolean;
}
