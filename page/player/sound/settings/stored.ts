/** The sound settings in the page's storage. */

import { safeJson } from '../../../shell/base';
import type { SoundPreset } from '../../../shell/records';
import { neutralSound, type SoundState, state } from '../../../shell/state';
import { normalizePreset } from './presets';
import { cleanAudioSettings, cleanHqSettings } from './ranges';
import { saveSoon } from './save-soon';

const PERSIST_KEY = 'plovik_persist_sound_settings';
const SMOOTH_KEY = 'plovik_smooth_presets';

/** The listener may want every start to sound neutral; what is stored stays as it is then. */
export function isSoundPersistent(): boolean {
  return localStorage.getItem(PERSIST_KEY) !== '0';
}

export function setSoundPersistent(on: boolean): void {
  localStorage.setItem(PERSIST_KEY, on ? '1' : '0');
  if (on) persistSoundSettings();
}

export function arePresetsSmooth(): boolean {
  return localStorage.getItem(SMOOTH_KEY) !== 'false';
}

export function setPresetsSmooth(on: boolean): void {
  localStorage.setItem(SMOOTH_KEY, String(on));
}

export function loadSoundSettings(): SoundState {
  const customPresets = readCustomPresets();
  if (!isSoundPersistent()) return { ...neutralSound(), customPresets };
  return {
    audioSettings: cleanAudioSettings(safeJson('plovik_audio_settings', null)),
    hqEnabled: localStorage.getItem('plovik_hq_enabled') === '1',
    hqSettings: cleanHqSettings(safeJson('plovik_hq_settings', null)),
    activePresetId: localStorage.getItem('plovik_active_preset') || 'p_default',
    customPresets,
  };
}

function readCustomPresets(): SoundPreset[] {
  const stored = safeJson('varnoli_custom_presets', null);
  return Array.isArray(stored) ? stored.flatMap((preset) => normalizePreset(preset) ?? []) : [];
}

/** The settings of the page, never those of a single song. */
export const persistSoundSettings = saveSoon(() => {
  if (!isSoundPersistent()) return;
  localStorage.setItem('plovik_hq_enabled', state.hqEnabled ? '1' : '0');
  localStorage.setItem('plovik_hq_settings', JSON.stringify(state.hqSettings));
  localStorage.setItem('plovik_audio_settings', JSON.stringify(state.audioSettings));
  localStorage.setItem('plovik_active_preset', state.activePresetId ?? '');
});
