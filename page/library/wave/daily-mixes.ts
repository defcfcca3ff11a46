/** Up to five mixes a day, each around some of the artists that the listener plays most. */

import { localDay, planMixes } from '../../../shared/library-rules';
import { normalizeArtistName } from '../../../shared/songs/song-key';
import type { Track } from '../../../shared/track';
import { isRecord, safeJson } from '../../shell/base';
import { emit } from '../../shell/events';
import { cleanSongs, storeSongs } from '../../shell/storage/stored-songs';
import { isBlocked } from '../blocks/blocks';
import { computeTasteProfile, recommend } from './recommendations';

export interface DailyMix {
  id: string;
  title: string;
  artists: string[];
  tracks: Track[];
}

const MIXES_KEY = 'plovik_daily_mixes';
const MIX_SEEDS = 40;
const MIX_SONGS = 20;
const FEWEST_SONGS = 8;

/** The plans of the running run that are still to be answered; null between runs. */
let plansLeft: number | null = null;
/** A day that found no room in the storage. Forgotten, it would be made again every few seconds. */
let unstored: { day: string; mixes: DailyMix[] } | null = null;

/** Null while today has had no run. An empty day counts, so that a fruitless run isn't repeated at every visit. */
export function readDailyMixes(): DailyMix[] | null {
  const stored: unknown = unstored ?? safeJson(MIXES_KEY, null);
  if (!isRecord(stored) || stored.day !== localDay() || !Array.isArray(stored.mixes)) return null;
  return stored.mixes.filter(isRecord).map(({ id, title, artists, tracks }, index) => ({
    id: String(id),
    title: String(title || `Daily Mix ${index + 1}`),
    artists: Array.isArray(artists) ? artists.map(String) : [],
    tracks: cleanSongs(tracks),
  }));
}

export function mixesUnderWay(): number | null {
  return plansLeft;
}

export function planDailyMixes() {
  const [day, profile] = [localDay(), computeTasteProfile(MIX_SEEDS)];
  return { day, profile, plans: planMixes(profile.seeds, { day, normalize: normalizeArtistName }) };
}

/** Takes the place of today's mixes. One plan after the other: each costs the server several look-ups. */
export async function generateDailyMixes(): Promise<void> {
  if (plansLeft !== null) return;
  const { day, profile, plans } = planDailyMixes();
  const mixes: DailyMix[] = [];
  const save = () => {
    unstored = storeSongs(MIXES_KEY, { day, mixes }) ? null : { day, mixes };
  };
  unstored = null;
  localStorage.removeItem(MIXES_KEY);
  plansLeft = plans.length;

  for (const { id, artists, seeds } of plans) {
    emit('plovik:mixes');
    const found = await recommend({ limit: MIX_SONGS, profile, seeds }).catch(() => null);
    if (!found) break;
    plansLeft--;
    const tracks = found.filter((song) => !isBlocked(song));
    if (tracks.length < FEWEST_SONGS) continue;
    mixes.push({ id, title: `Daily Mix ${mixes.length + 1}`, artists, tracks });
    save();
  }
  plansLeft = null;
  save();
  emit('plovik:mixes');
}
