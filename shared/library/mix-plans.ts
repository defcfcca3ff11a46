import { nameKey } from '../names';
import type { Platform } from '../track';
import { listOf, type Maybe } from './list-of';

/** One weighted song of the listener's taste: recommendations start from these. */
export interface TasteSeed {
  artist: string;
  title: string;
  id: string;
  platform: Platform;
  weight: number;
}

export interface DailyMixPlan {
  id: string;
  title: string;
  /** Heaviest first. */
  artists: string[];
  seeds: TasteSeed[];
}

export interface MixPlanOptions {
  day?: string;
  max?: number;
  /** Turns an artist's name into the key by which the seeds are grouped. */
  normalize?: (artist: string) => string;
}

const MAX_ARTISTS = 15;
const MIN_ARTISTS = 4;
const SEEDS_PER_ARTIST = 2;
const SEEDS_PER_MIX = 6;

/** The local calendar day as YYYY-MM-DD. */
export function localDay(date = new Date()): string {
  const twoDigits = (n: number) => String(n).padStart(2, '0');
  return `${date.getFullYear()}-${twoDigits(date.getMonth() + 1)}-${twoDigits(date.getDate())}`;
}

interface ArtistGroup {
  name: string;
  seeds: TasteSeed[];
  weight: number;
}

function heaviestArtists(seeds: readonly TasteSeed[], normalize: (artist: string) => string): ArtistGroup[] {
  const byArtist = new Map<string, TasteSeed[]>();
  for (const seed of seeds) {
    const key = seed?.artist ? normalize(seed.artist) : '';
    if (!key) continue;
    const group = byArtist.get(key);
    if (group) group.push(seed);
    else byArtist.set(key, [seed]);
  }
  const weightOf = (seed: TasteSeed) => seed.weight || 0;
  const groups = [...byArtist.values()].map((all) => {
    const kept = all.toSorted((a, b) => weightOf(b) - weightOf(a)).slice(0, SEEDS_PER_ARTIST);
    return {
      name: all[0]?.artist ?? '',
      seeds: kept,
      weight: kept.reduce((sum, seed) => sum + weightOf(seed), 0),
    };
  });
  return groups.sort((a, b) => b.weight - a.weight).slice(0, MAX_ARTISTS);
}

/**
 * Spreads the most played artists over the day's mixes, each with its heaviest songs as seeds. The ids
 * carry the day, so that tomorrow's mixes are new ones and are rated anew.
 */
export function planMixes(
  seeds: Maybe<readonly TasteSeed[]>,
  { day = localDay(), max = 5, normalize = nameKey }: MixPlanOptions = {},
): DailyMixPlan[] {
  const groups = heaviestArtists(listOf(seeds), normalize);
  if (groups.length < MIN_ARTISTS) return [];
  const count = Math.max(0, Math.floor(Math.min(max, groups.length / 2)));
  return Array.from({ length: count }, (_, plan) => {
    const own = groups.filter((_, position) => position % count === plan);
    return {
      id: `daily-mix-${day}-${plan + 1}`,
      title: `Daily Mix ${plan + 1}`,
      artists: own.map((group) => group.name),
      seeds: own.flatMap((group) => group.seeds).slice(0, SEEDS_PER_MIX),
    };
  });
}
