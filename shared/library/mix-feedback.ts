import { fold, nameKey } from '../names';
import { isRecord } from '../outside-values';

type MixRating = 'like' | 'dislike';

/** A song of a rated mix. */
interface MixSong {
  id: string;
  title: string;
  artist: string;
  key: string;
}

/** The thumbs up and down given to Daily Mixes, newest first. A song or artist stands on one side only. */
export interface MixFeedback {
  likedArtists: string[];
  dislikedArtists: string[];
  likedTracks: MixSong[];
  dislikedTracks: MixSong[];
  /** In the order in which the mixes were first rated. */
  ratingsByMix: Record<string, MixRating>;
}

interface SongRecord {
  id?: string | undefined;
  title?: string | undefined;
  artist?: string | undefined;
}

export interface RatedMix {
  id?: string | undefined;
  artists?: readonly string[] | undefined;
  tracks?: readonly SongRecord[] | undefined;
}

export type SongKeyRule = (song: { artist: string; title: string }) => string;

const CAP_ARTISTS = 150;
const CAP_TRACKS = 300;
const CAP_RATINGS = 60;

const asText = (value: unknown) => (value === undefined || value === null ? '' : String(value));

function cleanNames(value: unknown): string[] {
  if (!Array.isArray(value)) return [];
  return value.filter((name): name is string => typeof name === 'string' && name.trim() !== '');
}

function cleanSongs(value: unknown): MixSong[] {
  if (!Array.isArray(value)) return [];
  return value.filter(isRecord).map((song) => ({
    id: asText(song.id),
    title: asText(song.title),
    artist: asText(song.artist),
    key: asText(song.key),
  }));
}

/** A well-formed record out of whatever the storage held. */
export function cleanFeedback(value: unknown): MixFeedback {
  const stored = isRecord(value) ? value : {};
  return {
    likedArtists: cleanNames(stored.likedArtists),
    dislikedArtists: cleanNames(stored.dislikedArtists),
    likedTracks: cleanSongs(stored.likedTracks),
    dislikedTracks: cleanSongs(stored.dislikedTracks),
    ratingsByMix: isRecord(stored.ratingsByMix)
      ? { ...(stored.ratingsByMix as Record<string, MixRating>) }
      : {},
  };
}

export function isMixRated(feedback: unknown, mixId: string | null | undefined): boolean {
  return !!mixId && Object.hasOwn(cleanFeedback(feedback).ratingsByMix, mixId);
}

const defaultSongKey: SongKeyRule = ({ artist, title }) => `${nameKey(artist)}::${fold(title)}`;

function songsOf(mix: RatedMix, keyOf: SongKeyRule): MixSong[] {
  const songs: MixSong[] = [];
  for (const song of mix.tracks ?? []) {
    if (!song?.title) continue;
    const id = asText(song.id);
    const artist = song.artist || '';
    songs.push({ id, title: song.title, artist, key: artist ? keyOf({ artist, title: song.title }) : id });
  }
  return songs;
}

/** Each name once, as first written, under its key. */
function distinctNames(names: readonly string[]): Map<string, string> {
  const distinct = new Map<string, string>();
  for (const name of names) {
    const key = nameKey(name);
    if (key && !distinct.has(key)) distinct.set(key, name.trim());
  }
  return distinct;
}

const isSameSong = (a: MixSong, b: MixSong) => (!!a.id && a.id === b.id) || (!!a.key && a.key === b.key);

export function rateMix(
  feedback: unknown,
  mix: RatedMix | null | undefined,
  isLike: boolean,
  keyOf: SongKeyRule = defaultSongKey,
): MixFeedback {
  const before = cleanFeedback(feedback);
  if (!mix?.id) return before;

  const songs = songsOf(mix, keyOf);
  const seedArtists = mix.artists ?? [];
  const artists = distinctNames([...(isLike ? seedArtists : []), ...songs.map((song) => song.artist)]);
  if (!isLike) {
    // The mix was built from the listener's most played artists: disliking it must not shut them out.
    for (const seed of seedArtists) artists.delete(nameKey(seed));
  }

  const joinSongs = (kept: MixSong[]) =>
    [...songs.filter((song) => !kept.some((known) => isSameSong(known, song))), ...kept].slice(0, CAP_TRACKS);
  const dropSongs = (dropped: MixSong[]) =>
    dropped.filter((known) => !songs.some((song) => isSameSong(known, song)));
  const joinArtists = (kept: string[]) => {
    const known = new Set(kept.map(nameKey));
    const added = [...artists].filter(([key]) => !known.has(key)).map(([, name]) => name);
    return [...added, ...kept].slice(0, CAP_ARTISTS);
  };
  const dropArtists = (dropped: string[]) => dropped.filter((name) => !artists.has(nameKey(name)));

  const ratings = { ...before.ratingsByMix, [mix.id]: isLike ? 'like' : 'dislike' } as const;
  return {
    likedArtists: (isLike ? joinArtists : dropArtists)(before.likedArtists),
    dislikedArtists: (isLike ? dropArtists : joinArtists)(before.dislikedArtists),
    likedTracks: (isLike ? joinSongs : dropSongs)(before.likedTracks),
    dislikedTracks: (isLike ? dropSongs : joinSongs)(before.dislikedTracks),
    ratingsByMix: Object.fromEntries(Object.entries(ratings).slice(-CAP_RATINGS)),
  };
}

/** What the disliked mixes keep out of recommendations. */
export function feedbackAvoid(feedback: unknown): { keys: string[]; artists: string[] } {
  const { dislikedTracks, dislikedArtists } = cleanFeedback(feedback);
  const keys = dislikedTracks.flatMap((song) => [song.key, song.id]).filter(Boolean);
  return { keys: [...new Set(keys)], artists: dislikedArtists };
}
