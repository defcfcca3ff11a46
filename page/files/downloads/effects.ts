/** A song's sound as the listener's settings make it, ready for the encoder. */

import { isSameTrack } from '../../../shared/songs/track-id';
import type { Track } from '../../../shared/track';
import { renderOffline } from '../../player/sound/graph/offline-render';
import { changesSound } from '../../player/sound/graph/rack';
import { effectiveAudioSettings } from '../../player/sound/settings/track-audio';
import type { AudioSettings, HqSettings } from '../../shell/records';
import { state } from '../../shell/state';
import { audioBufferToWav, turnDownToFull } from './wav';

const SAMPLE_RATE = 48_000;

export interface Effects {
  settings: AudioSettings;
  /** Null while the enhancer is off. */
  hq: HqSettings | null;
}

/** The settings as they stand now; null where they would leave the song as it is. */
export function effectsOf(track: Track): Effects | null {
  const heard = isSameTrack(track, state.currentTrack) ? effectiveAudioSettings() : state.audioSettings;
  // The listener's volume doesn't go into the file.
  const settings = { ...structuredClone(heard), volume: 1 };
  const hq = state.hqEnabled ? { ...state.hqSettings } : null;
  return hq || changesSound(settings) ? { settings, hq } : null;
}

/** Decoding and rendering can't be interrupted; a cancel takes hold between them. */
export async function renderWithEffects(
  sound: Blob,
  { start = 0, end = Infinity }: { start?: number; end?: number },
  { settings, hq }: Effects,
  signal: AbortSignal,
): Promise<Blob> {
  const decoded = await new OfflineAudioContext(1, 1, SAMPLE_RATE).decodeAudioData(await sound.arrayBuffer());
  signal.throwIfAborted();
  const rendered = await renderOffline(trimAudioBuffer(decoded, start, end), settings, hq);
  signal.throwIfAborted();
  turnDownToFull(rendered);
  return audioBufferToWav(rendered);
}

function trimAudioBuffer(buffer: AudioBuffer, start: number, end: number): AudioBuffer {
  const { sampleRate, numberOfChannels } = buffer;
  const first = Math.floor(start * sampleRate);
  const last = Math.min(buffer.length, Math.floor(end * sampleRate));
  if (last <= first) throw new Error('The song ends before that part');
  if (last - first === buffer.length) return buffer;
  const part = new AudioBuffer({ sampleRate, numberOfChannels, length: last - first });
  for (let channel = 0; channel < numberOfChannels; channel++) {
    part.copyToChannel(buffer.getChannelData(channel).subarray(first, last), channel);
  }
  return part;
}
