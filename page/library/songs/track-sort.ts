/** The orders in which song lists and the library's tabs can be shown. No list is changed: a sorted one is new. */

import { SETTINGS, type Value } from '../../../shared/storage/settings';
import type { Track } from '../../../shared/track';

export type TrackSortMode = Value<'favoritesOrder'>;
export type LibraryKind = 'albums' | 'playlists' | 'artists';
/** "custom" is the order in which the library keeps its items. */
export type LibrarySortMode = Value<'albumsOrder' | 'playlistsOrder' | 'artistsOrder'>;

/** Songs of an album also tell where they stand in it. */
interface SortedTrack extends Partial<Track> {
  album?: string;
  disc?: number;
  no?: number;
}

/** A saved album, a playlist or a followed artist. */
export interface LibraryItem {
  title?: string;
  artist?: string;
  name?: string;
  year?: string | number;
  tracks?: readonly unknown[];
}

type Compare<Item> = (a: Item, b: Item) => number;

/** Without case and accents; "Part 2" stands before "Part 10". */
const { compare } = new Intl.Collator(undefined, { sensitivity: 'base', numeric: true });

const TRACK_ORDERS: Record<Exclude<TrackSortMode, 'manual'>, Compare<SortedTrack>> = {
  'added-desc': (a, b) => addedTime(b) - addedTime(a),
  'added-asc': (a, b) => addedTime(a) - addedTime(b),
  'title-asc': (a, b) => compareText(a.title, b.title),
  'title-desc': (a, b) => compareTextDesc(a.title, b.title),
  'artist-asc': (a, b) => compareText(a.artist, b.artist),
  'album-asc': (a, b) =>
    compareText(a.album, b.album) ||
    compareNumber(a.disc, b.disc) ||
    compareNumber(a.no, b.no) ||
    addedTime(a) - addedTime(b),
  'duration-asc': (a, b) => compareNumber(a.duration, b.duration),
};

const LIBRARY_ORDERS: Record<Exclude<LibrarySortMode, 'custom' | 'plays-desc'>, Compare<LibraryItem>> = {
  'title-asc': (a, b) => compareText(a.title, b.title) || compareText(a.artist, b.artist),
  'artist-asc': (a, b) => compareText(a.artist, b.artist) || compareText(a.title, b.title),
  'year-desc': (a, b) => yearOf(b) - yearOf(a) || compareText(a.title, b.title),
  'name-asc': (a, b) => compareText(a.name, b.name),
  'name-desc': (a, b) => compareTextDesc(a.name, b.name),
  'size-desc': (a, b) => sizeOf(b) - sizeOf(a) || compareText(a.name, b.name),
};

export function sortTracks<Song extends SortedTrack>(tracks: readonly Song[], mode: string): Song[] {
  if (!Array.isArray(tracks)) return [];
  const known = SETTINGS.favoritesOrder.read(mode) ?? 'manual';
  return known === 'manual' ? [...tracks] : tracks.toSorted(TRACK_ORDERS[known]);
}

export function sortLibrary<Item extends LibraryItem>(
  kind: LibraryKind,
  items: readonly Item[],
  mode: string,
  { plays = () => 0 }: { plays?: (item: Item) => number } = {},
): Item[] {
  const known = SETTINGS[`${kind}Order`]?.read(mode) ?? 'custom';
  const all: Item[] = Array.isArray(items) ? items.filter(Boolean) : [];
  if (known === 'custom') return all;
  return all.sort(known === 'plays-desc' ? mostPlayed(all, plays) : LIBRARY_ORDERS[known]);
}

/** Counts once for each item, not in every comparison. */
function mostPlayed<Item extends LibraryItem>(
  items: readonly Item[],
  plays: (item: Item) => number,
): Compare<Item> {
  const counts = new Map(items.map((item) => [item, plays(item)]));
  const playsOf = (item: Item) => counts.get(item) ?? 0;
  return (a, b) => playsOf(b) - playsOf(a) || compareText(a.name, b.name);
}

/** Songs saved before the time was kept get one that fits their place; the same list when none lacked it. */
export function backfillAddedAt<Song extends Partial<Track>>(
  tracks: readonly Song[],
  newestFirst: boolean,
): readonly Song[] {
  const isDated = (track: Song) => !track || typeof track.addedAt === 'number';
  if (!Array.isArray(tracks) || tracks.every(isDated)) return tracks;
  const now = Date.now();
  return tracks.map((track, index) => {
    if (isDated(track)) return track;
    const secondsAgo = newestFirst ? index : tracks.length - index;
    return { ...track, addedAt: now - secondsAgo * 1000 };
  });
}

/** What has no text stands last, whichever way the list runs. */
function compareText(a: unknown, b: unknown): number {
  return compareTexts(a, b, compare);
}

function compareTextDesc(a: unknown, b: unknown): number {
  return compareTexts(a, b, (first, second) => compare(second, first));
}

function compareTexts(a: unknown, b: unknown, order: Compare<string>): number {
  const first = typeof a === 'string' ? a.trim() : '';
  const second = typeof b === 'string' ? b.trim() : '';
  if (first && second) return order(first, second);
  return Number(!first) - Number(!second);
}

/** What has no number stands last. */
function compareNumber(a: unknown, b: unknown): number {
  const [first, second] = [a, b].map((value) =>
    typeof value === 'number' && Number.isFinite(value) && value > 0 ? value : Number.POSITIVE_INFINITY,
  ) as [number, number];
  return first === second ? 0 : first - second;
}

function addedTime({ addedAt }: SortedTrack): number {
  return typeof addedAt === 'number' ? addedAt : 0;
}

function yearOf({ year }: LibraryItem): number {
  return Number.parseInt(String(year ?? ''), 10) || 0;
}

function sizeOf({ tracks }: LibraryItem): number {
  return Array.isArray(tracks) ? tracks.length : 0;
}
