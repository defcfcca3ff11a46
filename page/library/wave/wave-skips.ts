/** Songs of My Wave that were left early, and with them all that recommendations must not bring. */

import { feedbackAvoid } from '../../../shared/library-rules';
import { getTrackNormalizedKey, normalizeArtistName } from '../../../shared/songs/song-key';
import type { Track } from '../../../shared/track';
import { isPrivateSong } from '../../shell/private-session';
import { readRecords } from '../../shell/storage/stored-records';
import { getMixFeedback } from '../albums/mix-rating';
import { getBlocks } from '../blocks/blocks';

interface WaveSkip {
  key: string;
  artist: string;
  /** Epoch ms. */
  t: number;
}

export const WAVE_SKIPS_KEY = 'plovik_wave_skips';
const MAX_SKIPS = 200;
const SKIPS_OF_AVOIDED_ARTIST = 3;

/** Oldest first. */
function getWaveSkips(): WaveSkip[] {
  return readRecords(WAVE_SKIPS_KEY, { key: '', artist: '', t: 0 });
}

export function recordWaveSkip({ artist, title }: Pick<Track, 'artist' | 'title'>): void {
  if (isPrivateSong()) return;
  const skip = { key: getTrackNormalizedKey(artist, title), artist: artist?.trim() ?? '', t: Date.now() };
  localStorage.setItem(WAVE_SKIPS_KEY, JSON.stringify([...getWaveSkips(), skip].slice(-MAX_SKIPS)));
}

export function getWaveAvoid(skips = getWaveSkips()): { keys: string[]; artists: string[] } {
  const disliked = feedbackAvoid(getMixFeedback());
  const blocks = getBlocks();
  const keys = [
    ...skips.map(({ key }) => key).filter(Boolean),
    ...disliked.keys,
    ...blocks.songs.map(({ artist, title }) => getTrackNormalizedKey(artist, title)),
  ];
  const artists = [...oftenSkipped(skips), ...disliked.artists, ...blocks.artists];
  return { keys: [...new Set(keys)], artists: [...new Set(artists)] };
}

function oftenSkipped(skips: readonly WaveSkip[]): string[] {
  const artists = new Map<string, { name: string; count: number }>();
  for (const { artist } of skips) {
    const key = normalizeArtistName(artist);
    const known = artists.get(key);
    if (known) known.count++;
    else if (key) artists.set(key, { name: artist, count: 1 });
  }
  return [...artists.values()]
    .filter(({ count }) => count >= SKIPS_OF_AVOIDED_ARTIST)
    .map(({ name }) => name);
}
