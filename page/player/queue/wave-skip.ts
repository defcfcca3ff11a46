/** My Wave takes a song that was left early for one that wasn't liked, and learns that once. */

import { getTrackCanonicalId } from '../../../shared/songs/track-id';
import { el } from '../../shell/elements';
import { emit } from '../../shell/events';
import { state } from '../../shell/state';

const EARLY_S = 12;

/** Before the current song makes way for another one. */
export function learnFromSkip(): void {
  const left = state.currentTrack;
  if (!left || !state.myWaveActive || state._isNaturalEnding) return;
  const key = getTrackCanonicalId(left);
  if (state._skipRecordedFor === key || el.nativeAudio.currentTime >= EARLY_S) return;
  state._skipRecordedFor = key;
  emit('plovik:wave-skip', left);
}
