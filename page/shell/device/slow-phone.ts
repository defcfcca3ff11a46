/**
 * The lightest form of the player: one switch that puts light values in the place of many settings, and
 * gives the earlier ones back. What is heard stays the same.
 */

import { isRecord, safeJson } from '../base';
import { byId } from '../elements';
import { PlovikProfiles } from '../storage/profiles';

const MODE_KEY = 'plovik_slow_phone';
/** The open profile's settings from before the mode. */
const EARLIER_KEY = 'plovik_slow_prev';

const SLOW: Record<string, string> = {
  plovik_perf_mode: '1',
  plovik_fps_cap: '15',
  plovik_adv_reduce_motion: 'true',
  plovik_adv_blur_fx: 'false',
  plovik_adv_glass_blur: 'false',
  plovik_adv_cover_bg: 'false',
  plovik_adv_mesh_gradient: 'false',
  plovik_adv_mesh_cover_color: 'false',
  plovik_adv_my_wave_ambient: 'false',
  plovik_adv_light_thumbs: 'true',
  plovik_adv_karaoke_words: 'false',
  plovik_adv_clip_fx: 'true',
  plovik_bar_wave: '0',
  plovik_m3_cover: '0',
  plovik_wavy_progress: 'false',
  plovik_tvk_visualizer: 'false',
  plovik_tvk_visualizer_lyrics: 'false',
  plovik_hq_enabled: '0',
  plovik_audio_normalize: '0',
};

export const PlovikSlowPhone = {
  isOn: (): boolean => localStorage.getItem(MODE_KEY) === '1',

  /** Loads the page again, so that every part reads its settings anew. */
  setMode(on: boolean): void {
    localStorage.setItem(MODE_KEY, on ? '1' : '0');
    localStorage.removeItem('plovik_slow_phone_auto');
    if (on) lighten(Object.keys(SLOW));
    else restore(Object.keys(SLOW));
    location.reload();
  },
};

/** Before anything reads a setting. The mode is the computer's: it may have been switched in another profile. */
export function applySlowPhone(): void {
  const keys = Object.keys(SLOW);
  const isOwn = (key: string) => !PlovikProfiles.isDevice(key);
  if (PlovikSlowPhone.isOn()) {
    // The computer's own keys are light already, which is nothing to come back to.
    lighten(keys.filter(isOwn));
    document.documentElement.classList.add('slow-phone');
  } else {
    // What was given back or chosen for the computer since then stays.
    restore(keys.filter((key) => isOwn(key) || localStorage.getItem(key) === null));
  }
}

export function setUpSlowPhone(): void {
  const button = byId('btn-slow-phone');
  button?.classList.toggle('active', PlovikSlowPhone.isOn());
  button?.addEventListener('click', () => PlovikSlowPhone.setMode(!PlovikSlowPhone.isOn()));
}

function lighten(remembered: readonly string[]): void {
  if (!readEarlier()) {
    const earlier = Object.keys(SLOW).map((key) => [
      key,
      remembered.includes(key) ? localStorage.getItem(key) : null,
    ]);
    localStorage.setItem(EARLIER_KEY, JSON.stringify(Object.fromEntries(earlier)));
  }
  for (const [key, value] of Object.entries(SLOW)) localStorage.setItem(key, value);
}

function restore(keys: readonly string[]): void {
  const earlier = readEarlier();
  if (!earlier) return;
  for (const key of keys) {
    const value = earlier[key];
    if (typeof value === 'string') localStorage.setItem(key, value);
    else localStorage.removeItem(key);
  }
  localStorage.removeItem(EARLIER_KEY);
}

function readEarlier(): Record<string, unknown> | null {
  const stored = safeJson(EARLIER_KEY, null);
  return isRecord(stored) ? stored : null;
}
