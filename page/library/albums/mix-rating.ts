/** A Daily Mix asks once whether it suits the listener. */

import { cleanFeedback, isMixRated, type MixFeedback, rateMix } from '../../../shared/library-rules';
import { getTrackNormalizedKey } from '../../../shared/songs/song-key';
import { safeJson } from '../../shell/base';
import { byId } from '../../shell/elements';
import type { PageAlbum } from '../../shell/records';
import { showToast } from '../../shell/toasts';
import { Tm } from '../../shell/words';
import { isMix } from './album';

export const MIX_FEEDBACK_KEY = 'plovik_mix_feedback';
const THUMBS = { like: 'Glad you like this mix', dislike: 'Got it. Less like this from now on' } as const;
type Thumb = keyof typeof THUMBS;

let asked: PageAlbum | null = null;

export function getMixFeedback(): MixFeedback {
  return cleanFeedback(safeJson(MIX_FEEDBACK_KEY, null));
}

export function showMixQuestion(album: PageAlbum): void {
  asked = isMix(album) && !isMixRated(getMixFeedback(), String(album.id)) ? album : null;
  byId('mix-question')?.classList.toggle('hidden', !asked);
  markThumb(null);
}

/** The style sheet lets an answered question fade. */
function markThumb(pressed: Thumb | null): void {
  byId('mix-question')?.classList.toggle('answered', pressed !== null);
  for (const thumb of Object.keys(THUMBS)) {
    const button = byId(`btn-mix-${thumb}`);
    button?.classList.toggle('active', thumb === pressed);
    button?.querySelector('use')?.setAttribute('href', `#i-${thumb}${thumb === pressed ? '-on' : ''}`);
  }
}

function rateDailyMix(thumb: Thumb): void {
  if (!asked) return;
  const mix = { id: String(asked.id), artists: asked.mixArtists, tracks: asked.tracks };
  const feedback = rateMix(getMixFeedback(), mix, thumb === 'like', ({ artist, title }) =>
    getTrackNormalizedKey(artist, title),
  );
  localStorage.setItem(MIX_FEEDBACK_KEY, JSON.stringify(feedback));
  asked = null;
  markThumb(thumb);
  showToast(Tm(THUMBS[thumb]));
}

export function setUpMixRating(): void {
  byId('btn-mix-like')?.addEventListener('click', () => rateDailyMix('like'));
  byId('btn-mix-dislike')?.addEventListener('click', () => rateDailyMix('dislike'));
}
