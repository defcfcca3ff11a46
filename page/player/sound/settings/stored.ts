/** The sound settings in the page's storage. */

import { safeJson } from '../../../shell/base';
import type { SoundPreset } from '../../../shell/records';
import { neutralSound, type SoundState, state } from '../../../shell/state';
import { get, set } from '../../../shell/storage/settings';
import { cleanAudioSettings, cleanHqSettings, normalizePreset } from './ranges';
import { saveSoon } from './save-soon';

export function loadSoundSettings(): SoundState {
  const customPresets = readCustomPresets();
  // The listener may want every start to sound neutral; what is stored stays as it is then.
  if (!get('keepSound')) return { ...neutralSound(), customPresets };
  return {
    audioSettings: cleanAudioSettings(get('sound')),
    hqEnabled: get('highQuality'),
    hqSettings: cleanHqSettings(get('highQualitySound')),
    activePresetId: get('activePreset'),
    customPresets,
  };
}

function readCustomPresets(): SoundPreset[] {
  const stored = safeJson('varnoli_custom_presets', null);
  return Array.isArray(stored) ? stored.flatMap((preset) => normalizePreset(preset) ?? []) : [];
}

/** The settings of the page, never those of a single song. */
export const persistSoundSettings = saveSoon(() => {
  if (!get('keepSound')) return;
  set('highQuality', state.hqEnabled);
  set('highQualitySound', { ...state.hqSettings });
  set('sound', { ...state.audioSettings });
  set('activePreset', state.activePresetId ?? '');
});
