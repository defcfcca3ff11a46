/** What the recommendations know about the listener, weighed from likes, plays and rated mixes. */

import type { MixFeedback, TasteSeed } from '../../../shared/library-rules';
import { isNobody } from '../../../shared/names';
import type { Script } from '../../../shared/recommendations';
import { getTrackNormalizedKey, normalizeArtistName } from '../../../shared/songs/song-key';
import { getTrackCanonicalId } from '../../../shared/songs/track-id';
import type { Platform, Track } from '../../../shared/track';

export interface TasteProfile {
  trackCount: number;
  topArtists: string[];
  dominantScript: Script;
  /** Seconds. */
  avgDuration: number | null;
  bpmLabel: null;
  energyLabel: null;
  /** Heaviest first. */
  seeds: TasteSeed[];
}

/** Older versions and other devices named an entry's id and time in other ways. */
type Played = Partial<Track> & { key?: string; timestamp?: number; date?: number; time?: number };

export interface Listening {
  favorites: readonly Partial<Track>[];
  /** Newest first. */
  history: readonly Played[];
  feedback: Pick<MixFeedback, 'likedTracks' | 'likedArtists'>;
  /** For songs that don't tell theirs. */
  platform: Platform;
}

const LIKED_SONG = 3;
const LIKED_ARTIST = 4;
const HALF_LIFE_MS = 21 * 86_400_000;
const FADE_PER_PLACE = 0.97;
const REPEAT = 0.5;
const MAX_REPEATS = 4;
const TOP_ARTISTS = 5;
const CYRILLIC_SHARE = 0.35;

export function weighTaste(listening: Listening, maxSeeds: number, now = Date.now()): TasteProfile {
  const { favorites, history, feedback } = listening;
  const songs = weighSongs(listening, now);
  const all = [...favorites, ...history];
  const cyrillic = all.filter((song) => /[\u0400-\u04ff]/.test(song.title ?? '')).length;
  const lengths = all.map((song) => Number(song.duration)).filter((seconds) => seconds > 0);
  return {
    trackCount: Math.max(songs.length, favorites.length),
    topArtists: heaviestArtists(songs, feedback.likedArtists),
    dominantScript: cyrillic > CYRILLIC_SHARE * all.length ? 'Cyrillic' : 'Latin',
    avgDuration: lengths.length ? Math.round(lengths.reduce((a, b) => a + b) / lengths.length) : null,
    bpmLabel: null,
    energyLabel: null,
    seeds: heaviest(songs, maxSeeds).map((seed) => ({ ...seed, weight: Number(seed.weight.toFixed(3)) })),
  };
}

/** Uploads of one song are one seed, in the order in which they are met. */
function weighSongs({ favorites, history, feedback, platform }: Listening, now: number): TasteSeed[] {
  const seeds = new Map<string, TasteSeed>();
  const counted = new Set<string>();
  const add = (song: Partial<Track>, weight: number, onceFor?: string) => {
    const [artist, title] = [song.artist?.trim(), song.title?.trim()];
    if (!artist || !title || isNobody(artist)) return;
    const key = getTrackNormalizedKey(artist, title);
    if (key === '::') return;
    const source = { id: song.id || '', platform: song.platform || platform };
    const seed = seeds.get(key) ?? { artist, title, ...source, weight: 0 };
    seeds.set(key, seed);
    if (!seed.id && source.id) Object.assign(seed, source);
    const share = `${key}\n${onceFor}`;
    if (onceFor === undefined || !counted.has(share)) seed.weight += weight;
    counted.add(share);
  };

  for (const song of favorites) add(song, LIKED_SONG, 'liked');
  const plays = weighPlays(history, now);
  for (const song of history) {
    const id = playIdOf(song);
    add(song, plays.get(id) ?? 0, `played ${id}`);
  }
  for (const song of feedback.likedTracks) add(song, LIKED_SONG);
  return [...seeds.values()];
}

function weighPlays(history: readonly Played[], now: number): Map<string, number> {
  const plays = new Map<string, { recency: number; repeats: number }>();
  for (const [place, song] of history.entries()) {
    const id = playIdOf(song);
    if (!id) continue;
    const known = plays.get(id);
    if (known) known.repeats = Math.min(MAX_REPEATS, known.repeats + 1);
    else plays.set(id, { recency: recencyOf(song, place, now), repeats: 0 });
  }
  return new Map([...plays].map(([id, { recency, repeats }]) => [id, recency + repeats * REPEAT]));
}

function recencyOf(song: Played, place: number, now: number): number {
  const at = Number(song.playedAt || song.timestamp || song.date || song.time);
  return at > 0 ? 0.5 ** (Math.max(0, now - at) / HALF_LIFE_MS) : FADE_PER_PLACE ** place;
}

function playIdOf(song: Played): string {
  const id = String(song.id || song.url || song.key || getTrackCanonicalId(song)).trim();
  return id || (song.artist && song.title ? getTrackNormalizedKey(song.artist, song.title) : '');
}

function heaviestArtists(songs: readonly TasteSeed[], liked: readonly string[]): string[] {
  const artists = new Map<string, { name: string; weight: number }>();
  const shares = [...songs, ...liked.map((name) => ({ artist: name.trim(), weight: LIKED_ARTIST }))];
  for (const { artist, weight } of shares) {
    const key = isNobody(artist) ? '' : normalizeArtistName(artist);
    const known = artists.get(key);
    if (known) known.weight += weight;
    else if (key) artists.set(key, { name: artist, weight });
  }
  return heaviest([...artists.values()], TOP_ARTISTS).map(({ name }) => name);
}

function heaviest<One extends { weight: number }>(all: readonly One[], count: number): One[] {
  return all.toSorted((a, b) => b.weight - a.weight).slice(0, count);
}
