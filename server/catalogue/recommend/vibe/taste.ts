import type { BlockList } from '../../../../shared/library-rules';
import { isNobody, overlaps } from '../../../../shared/names';
import type { VibeProfile } from '../../../../shared/recommendations';
import { normalizeArtistName } from '../../../../shared/songs/song-key';
import type { Track } from '../../../../shared/track';
import { trimCache } from '../../../core';
import { listAt, textAt } from '../../json';
import { keyOf, keysOf, type SongName } from '../candidate';

/** What one request tells of the listener. */
export interface Taste {
  profile: VibeProfile;
  heard: KnownSongs;
  avoid: { recentKeys: string[]; blocks: BlockList };
}

/** Songs, known again by their id or, in another upload, by their name. */
export class KnownSongs {
  private readonly ids = new Set<string>();
  private readonly keys = new Set<string>();

  constructor(private readonly most = Number.POSITIVE_INFINITY) {}

  add(songs: readonly Track[]): this {
    for (const song of songs) {
      this.ids.add(song.id);
      for (const key of keysOf(song)) this.keys.add(key);
    }
    trimCache(this.ids, this.most);
    trimCache(this.keys, this.most);
    return this;
  }

  has(song: SongName & { id?: string }): boolean {
    return this.ids.has(song.id ?? '') || this.keys.has(keyOf(song));
  }
}

/** My Wave and the Daily Mixes share it, so that neither brings what the other just brought. */
export const recentlyRecommended = new KnownSongs(100);

export const isCyrillic = (title: string): boolean => /[\u0400-\u04FF]/.test(title);

export function isTopArtist({ topArtists }: VibeProfile, artist: string): boolean {
  const name = normalizeArtistName(artist);
  return topArtists.some((top) => overlaps(normalizeArtistName(top), name));
}

/** What the page says of the listener's taste; where it is silent, what their songs say. */
export function buildProfile(songs: readonly Track[], client: unknown): VibeProfile {
  const named = listAt(client, 'topArtists')
    .map((artist) => textAt(artist) || textAt(artist, 'name'))
    .filter(Boolean);
  const script = textAt(client, 'dominantScript');
  const cyrillic = songs.filter(({ title }) => isCyrillic(title)).length;
  const lengths = songs.map(({ duration }) => duration).filter((seconds) => seconds > 0);
  const mean = Math.round(lengths.reduce((total, seconds) => total + seconds, 0) / lengths.length);
  return {
    topArtists: named.length > 0 ? named : mostFrequentArtists(songs),
    dominantScript: (script ? script === 'Cyrillic' : cyrillic > 0.35 * songs.length) ? 'Cyrillic' : 'Latin',
    typicalDuration: Number(textAt(client, 'avgDuration')) || mean || 210,
    trackCount: songs.length,
  };
}

function mostFrequentArtists(songs: readonly Track[]): string[] {
  const counts = new Map<string, number>();
  for (const song of songs) {
    const name = normalizeArtistName(song.artist);
    if (!isNobody(name)) counts.set(name, (counts.get(name) ?? 0) + 1);
  }
  return [...counts]
    .sort(([, a], [, b]) => b - a)
    .slice(0, 5)
    .map(([name]) => name);
}
