/**
 * The lightest form of the player: one switch that puts light values in the place of many settings, and
 * gives the earlier ones back. What is heard stays the same.
 */

import { isRecord, safeJson } from '../base';
import { byId } from '../elements';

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
    if (on) lighten();
    else restore();
    location.reload();
  },
};

/** Before anything reads a setting. A profile that is opened for the first time gets the light values too. */
export function applySlowPhone(): void {
  if (!PlovikSlowPhone.isOn()) return;
  lighten();
  document.documentElement.classList.add('slow-phone');
}

export function setUpSlowPhone(): void {
  const button = byId('btn-slow-phone');
  button?.classList.toggle('active', PlovikSlowPhone.isOn());
  button?.addEventListener('click', () => PlovikSlowPhone.setMode(!PlovikSlowPhone.isOn()));
}

function lighten(): void {
  if (!readEarlier()) {
    const earlier = Object.keys(SLOW).map((key) => [key, localStorage.getItem(key)]);
    localStorage.setItem(EARLIER_KEY, JSON.stringify(Object.fromEntries(earlier)));
  }
  for (const [key, value] of Object.entries(SLOW)) localStorage.setItem(key, value);
}

function restore(): void {
  const earlier = readEarlier();
  if (!earlier) return;
  for (const key of Object.keys(SLOW)) {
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
