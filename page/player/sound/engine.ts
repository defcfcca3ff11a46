/** The page's sound: what the player asks of it, done with the audio element alone. */

import { el } from '../../shell/elements';
import { state } from '../../shell/state';

const STEP_MS = 15;

let volume = 1;
let isMuted = false;
let fade = 1;
let glide = 0;

export const audioEngine = {
  /** True while sound needs `resumeAudioContext` before it can be heard. */
  isSuspended: () => false,
  resumeAudioContext: () => Promise.resolve(),
  /** Puts the sound to sleep after a pause, unless play resumes first. */
  suspendAudioContextDebounced(_delayMs = 5000): void {},
  setAnalyserEnabled(_on: boolean): void {},
  /** Drops what echo and reverb still hold. */
  flushEffects(): void {},

  setVolume(level: number, muted: boolean): void {
    volume = level;
    isMuted = muted;
    this._applyMasterVolume();
  },
  _applyMasterVolume(): void {
    if (el.nativeAudio) el.nativeAudio.volume = isMuted ? 0 : volume * fade;
  },

  /** The last stage of the sound, for pause and play; it knows nothing of the volume. */
  setFade(level: number): void {
    clearInterval(glide);
    fade = level;
    this._applyMasterVolume();
  },
  /** Approaches the level exponentially from now on. */
  glideFade(level: number, timeConstant: number): void {
    clearInterval(glide);
    const left = Math.exp(-STEP_MS / 1000 / timeConstant);
    glide = window.setInterval(() => {
      fade = level + (fade - level) * left;
      if (Math.abs(fade - level) < 0.01) this.setFade(level);
      else this._applyMasterVolume();
    }, STEP_MS);
  },

  /** The element's speed, and whether it keeps the pitch. */
  playbackFor: () => ({ rate: 1, preservePitch: true }),
  applySettings(_element?: HTMLAudioElement): void {},
};

/** Makes sure that there is a sound to play into. Cheap after the first call. */
export function initAudioContext(): void {
  audioEngine.setVolume(state.volume, state.isMuted);
}

/** Hands over what the listener has set: after every start of a song and every change of a control. */
export function applyAudioSettings(): void {
  audioEngine.setVolume(state.volume, state.isMuted);
}

/** Each song starts with a loudness measure of its own. */
export function resetLevelWatcher(): void {}

/** The current song may have a speed and pitch of its own. */
export function onTrackAudioTrackChange(): void {}
