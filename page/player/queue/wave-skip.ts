/** My Wave takes a song that was left early for one that wasn't liked, and learns that once. */

import type { Track } from '../../../shared/track';
import { el } from '../../shell/elements';
import { emit } from '../../shell/events';
import { state } from '../../shell/state';

const EARLY_S = 12;

/** The playing song, while nothing was learnt from it. */
let waveSong: Track | null = null;

/** At every song's start. */
export function followWaveSong(track: Track): void {
  waveSong = state.myWaveActive ? track : null;
}

/** Before the current song makes way for another one. */
export function learnFromSkip(): void {
  if (!waveSong || !state.myWaveActive || el.nativeAudio.currentTime >= EARLY_S) return;
  const left = waveSong;
  waveSong = null;
  emit('plovik:wave-skip', left);
}
