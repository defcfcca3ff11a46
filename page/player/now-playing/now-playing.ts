/** Shows the current song in the player bar and the side drawer, and tells the rest of the page. */

import { getTrackCanonicalId } from '../../../shared/songs/track-id';
import type { Track } from '../../../shared/track';
import { el } from '../../shell/elements';
import { emit } from '../../shell/events';
import { state } from '../../shell/state';
import { formatDuration } from '../controls/duration';
import {
  getTrackThumbUrl,
  highlightPlayingRow,
  m3cSetImage,
  nextPlayerArt,
  refreshMeshCover,
  rememberTrackArt,
  setCoverBg,
  updateFavoriteIcon,
  updateThemeFromState,
  updateTvKaraokeMeta,
} from '../neighbours';
import { applyVisualEffects } from '../sound/visual-effects';
import { hideArtwork, swapArtwork, tintNowPlaying } from './artwork';
import { updateMediaArtwork, updateMediaSession } from './outward';
import { showName } from './song-text';

export function updateNowPlayingUI(track: Track): void {
  emit('plovik:track', track);
  for (const title of [el.playbarTitle, el.rightPanelTitle]) showName(title, track.title, 'Untitled');
  for (const artist of [el.playbarArtist, el.rightPanelArtist])
    showName(artist, track.artist, 'Unknown artist');
  const cover = getTrackThumbUrl(track);
  m3cSetImage(cover);
  showCover(el.playbarArtwork, el.artworkFallback, track, cover);
  showCover(el.rightPanelCover, el.rightPanelFallback, track, cover);
  el.btnPlaybarMore?.classList.toggle('hidden', track.platform === 'local');
  if (track.duration && el.timeDuration) el.timeDuration.textContent = formatDuration(track.duration);

  void tintNowPlaying(cover);
  refreshMeshCover();
  setCoverBg(cover);
  updateFavoriteIcon();
  applyVisualEffects();
  highlightPlayingRow();
  updateThemeFromState();
  updateMediaSession();
  if (state.isTvKaraokeOpen) updateTvKaraokeMeta();
}

function showCover(
  image: HTMLImageElement | null,
  fallback: HTMLElement | null,
  track: Track,
  cover: string,
): void {
  if (!image) return;
  const isMain = image === el.playbarArtwork;
  if (isMain) image.onload = updateMediaArtwork;
  image.onerror = () => {
    const next = nextPlayerArt(track, image);
    showFallback(image, fallback, !next);
    if (!next || !isMain) return;
    image.onload = () => {
      rememberTrackArt(getTrackCanonicalId(track), next);
      updateMediaArtwork();
    };
    m3cSetImage(next);
    updateThemeFromState();
  };
  showFallback(image, fallback, !cover);
  if (cover) swapArtwork(image, cover);
}

function showFallback(image: HTMLImageElement, fallback: HTMLElement | null, isMissing: boolean): void {
  if (isMissing) hideArtwork(image);
  fallback?.classList.toggle('hidden', !isMissing);
}
