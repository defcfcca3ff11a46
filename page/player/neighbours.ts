/**
 * What the player asks of the rooms around it. A function here stands in until its room is built; then
 * its line becomes a re-export from there.
 */

import type { BlockList } from '../../shared/library-rules';
import type { Track } from '../../shared/track';

// page/library

export function getBlocks(): BlockList {
  return { artists: [], songs: [] };
}

export function isBlocked(_track: Track): boolean {
  return false;
}

/** My Wave learns from songs that the listener left early. */
export function recordWaveSkip(_track: Track): void {}

/** Answers whether My Wave added songs to its queue. */
export function extendMyWaveQueue(): Promise<boolean> {
  return Promise.resolve(false);
}

export { nextPlayerArt } from '../library/covers/cover-fallbacks';
export { getTrackThumbUrl, trackArtCandidates } from '../library/covers/covers';
export { rememberTrackArt } from '../library/covers/saved-covers';
export { updateFavoriteIcon } from '../library/favorites/favorites';
export { isQueueDrawn, renderHistoryView, renderQueueView } from '../library/songs/play-views';
export { highlightPlayingRow } from '../library/songs/track-list';

// page/lyrics

export function loadSyncedLyrics(_title: string, _artist: string, _loadToken: number): Promise<void> {
  return Promise.resolve();
}

/** A new song starts its lyrics from the top. */
export function rewindLyrics(): void {}

export function updateSyncedLyricsHighlight(_position: number): void {}

export function updateMiniLyricsHighlight(_position: number): void {}

export function miniLyricsShown(): boolean {
  return false;
}

export function updateLyricsPadding(): void {}

export function syncTvkProgress(_position: number, _duration: number): void {}

export function updateTvKaraokeMeta(): void {}

/** Keeps the screen on while the karaoke view sings. */
export function syncWakeLock(): void {}

// page/look

export function applyBannerFit(_fit: string): void {}

export { setCoverBg } from '../look/backgrounds/cover-background';
export { refreshMeshCover } from '../look/backgrounds/mesh';
export { analyzeCover } from '../look/cover/cover-analysis';
export { applyM3Cover, m3cDraw, m3cEnabled, m3cSetImage, m3cStart } from '../look/cover/cover-ring';
export { applyUiOpacity } from '../look/settings/opacity';
export { applyReducedMotionSetting } from '../look/settings/reduced-motion';
export { updateThemeFromState } from '../look/theme';

// page/accounts

export { isPrivateSession } from '../accounts/private';
