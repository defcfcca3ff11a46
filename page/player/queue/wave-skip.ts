/** My Wave takes a song that was left early for one that wasn't liked, and learns that once. */

import type { Track } from '../../../shared/track';
import { el } from '../../shell/elements';
import { emit } from '../../shell/events';
import { state } from '../../shell/state';
import { hasPlayedOut, startOfSong } from '../trims';
import { queueRun } from './queue';

const EARLY_S = 12;

/** The playing song, while nothing was learnt from it. */
let waveSong: Track | null = null;
const met = new WeakSet<Track>();

/** At every song's start. Only what My Wave brought is judged, and only the first time. */
export function followWaveSong(track: Track): void {
  const { kind, songs } = queueRun();
  waveSong = kind === 'wave' && songs.has(track) && !met.has(track) ? track : null;
  met.add(track);
}

/** Before the current song makes way for another one. */
export function learnFromSkip(): void {
  if (!waveSong || !state.myWaveActive || hasPlayedOut()) return;
  if (el.nativeAudio.currentTime - startOfSong() >= EARLY_S) return;
  const left = waveSong;
  waveSong = null;
  emit('plovik:wave-skip', left);
}
