/** What the film website is told of the open profile. */

import { DEFAULT_ACCENT, type MusicLook, musicLook } from '../../page/look/colours/music-look';
import { vipLook } from '../../page/shell/rights';
import { PlovikProfiles } from '../../page/shell/storage/profiles';
import type { FilmPrefs } from '../../shared/film';
import { readFilmSettings, storedRecord } from './stored-settings';

export interface FilmHash {
  look: MusicLook;
  prefs: FilmPrefs;
  /** The device profile. */
  tier: string;
}

export function filmHash(): FilmHash {
  const { state: invite } = storedRecord('selvo_discord_invite');
  const prefs = {
    ...readFilmSettings(),
    // Only ever an opt-out: one that was made on the website isn't lifted from here.
    ...(localStorage.getItem('selvo-audience-off') === '1' && { ao: true }),
    ...((invite === 'never' || invite === 'joined') && { invite }),
    profiles: PlovikProfiles.list(),
  };
  return { look: allowedLook(), prefs, tier: localStorage.getItem('selvo_perf_profile') ?? 'auto' };
}

function allowedLook(): MusicLook {
  const look = musicLook((key) => localStorage.getItem(key));
  if (vipLook()) return look;
  return { ...look, accent: DEFAULT_ACCENT, accentChosen: false, style: 'classic', intensityBg: false };
}
