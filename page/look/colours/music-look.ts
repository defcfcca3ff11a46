/** The music page's colour settings, as every other universe reads them. */

import { clamp } from './colour';
import { type Mode, STYLES } from './palette';

export interface MusicLook {
  mode: Mode;
  accent: string;
  /** False where the accent is only the default: a reader with a default of its own keeps that. */
  accentChosen: boolean;
  intensity: number;
  brightness: number;
  style: string;
  intensityBg: boolean;
}

export const MUSIC_KEYS = {
  mode: 'plovik_theme_mode',
  accent: 'plovik_theme_accent',
  intensity: 'plovik_theme_intensity',
  brightness: 'plovik_theme_brightness',
  style: 'plovik_palette_style',
  intensityBg: 'plovik_adv_intensity_bg',
} as const;

/** What the page painted last. In automatic mode only this tells the colours. */
export const PAINTED_LOOK_KEY = 'selvo_music_look_now';

export const DEFAULT_ACCENT = '#8b5cf6';

const ACCENT = /^#[\da-f]{6}$/i;

export function musicLook(get: (key: string) => string | null | undefined): MusicLook {
  const read = (key: string) => {
    try {
      return get(key) ?? '';
    } catch {
      return '';
    }
  };
  const storedMode = read(MUSIC_KEYS.mode);
  const painted = storedMode === 'auto' ? readPainted(read(PAINTED_LOOK_KEY)) : {};
  const accent = painted.accent ?? read(MUSIC_KEYS.accent);
  const accentChosen = ACCENT.test(accent);
  const style = read(MUSIC_KEYS.style);
  return {
    mode: painted.mode ?? (storedMode === 'light' ? 'light' : 'dark'),
    accent: accentChosen ? accent.toLowerCase() : DEFAULT_ACCENT,
    accentChosen,
    intensity: painted.intensity ?? percent(read(MUSIC_KEYS.intensity), 100),
    brightness: painted.brightness ?? percent(read(MUSIC_KEYS.brightness), 50),
    style: Object.hasOwn(STYLES, style) ? style : 'classic',
    intensityBg: read(MUSIC_KEYS.intensityBg) === 'true',
  };
}

function readPainted(text: string): Partial<MusicLook> {
  let stored: Record<string, unknown> | null;
  try {
    stored = JSON.parse(text);
  } catch {
    return {};
  }
  if (typeof stored !== 'object' || stored === null || Array.isArray(stored)) return {};
  const { accent, mode, intensity, brightness } = stored;
  return {
    mode: mode === 'light' ? 'light' : 'dark',
    ...(typeof accent === 'string' && ACCENT.test(accent) && { accent }),
    ...(typeof intensity === 'number' && { intensity: clamp(Math.round(intensity), 0, 100) }),
    ...(typeof brightness === 'number' && { brightness: clamp(Math.round(brightness), 0, 100) }),
  };
}

function percent(text: string, fallback: number): number {
  const value = Number.parseInt(text, 10);
  return Number.isNaN(value) ? fallback : clamp(value, 0, 100);
}
