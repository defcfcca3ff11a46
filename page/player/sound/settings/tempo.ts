/** Rules for a speed, pitch and volume that belong to one song, and for named speeds. */

import { isRecord } from '../../../shell/base';
import type { AudioSettings } from '../../../shell/records';
import type { OwnText } from '../../../shell/words';
import { held, RANGES } from './ranges';

const TEMPO = ['speed', 'speedPitch', 'pitch'] as const;
const KEYS = [...TEMPO, 'volume'] as const;

export type Tempo = Pick<AudioSettings, (typeof TEMPO)[number]>;
export type TrackAudio = Pick<AudioSettings, (typeof KEYS)[number]>;

interface TrackAudioEntry extends TrackAudio {
  /** Epoch ms. */
  updatedAt: number;
}

/** By the key of the song. */
export type TrackAudioStore = Record<string, TrackAudioEntry>;

export type TempoPreset = { id: string; values: Tempo } & (
  | { builtin: true; name: OwnText }
  | { builtin?: undefined; name: string }
);

const MOST_SONGS = 5000;
const LONGEST_NAME = 40;
const NORMAL: TrackAudio = { speed: 1, speedPitch: 1, pitch: 0, volume: 1 };

export const BUILTIN_PRESETS: TempoPreset[] = [
  builtin('tp_normal', 'Normal', {}),
  builtin('tp_slowed', 'Slowed', { speedPitch: 0.8 }),
  builtin('tp_daycore', 'Daycore', { speedPitch: 0.85, pitch: -1 }),
  builtin('tp_sped', 'Sped up', { speed: 1.25 }),
  builtin('tp_nightcore', 'Nightcore', { speedPitch: 1.25 }),
  builtin('tp_practice', 'Practice 0.75x', { speed: 0.75 }),
];

function builtin(id: string, name: OwnText, values: Partial<Tempo>): TempoPreset {
  return { id, name, builtin: true, values: presetValues({ ...NORMAL, ...values }) };
}

/** The four values of an entry; what it lacks comes from the base. */
export function normalizeEntry(entry: unknown, base: TrackAudio = NORMAL): TrackAudio {
  const given = isRecord(entry) ? entry : {};
  const cleaned = (key: keyof TrackAudio) => {
    const value = held(given[key], RANGES[key], held(base[key], RANGES[key], NORMAL[key]));
    return key === 'pitch' ? Math.round(value) : Math.round(value * 100) / 100;
  };
  return {
    speed: cleaned('speed'),
    speedPitch: cleaned('speedPitch'),
    pitch: cleaned('pitch'),
    volume: cleaned('volume'),
  };
}

/** As stored by this device or another one; the songs changed last stay. */
export function cleanStore(stored: unknown): TrackAudioStore {
  if (!isRecord(stored)) return {};
  const entries = Object.entries(stored).flatMap(([key, entry]): [string, TrackAudioEntry][] =>
    key && isRecord(entry)
      ? [[key, { ...normalizeEntry(entry), updatedAt: Number(entry.updatedAt) || 0 }]]
      : [],
  );
  entries.sort(([, a], [, b]) => b.updatedAt - a.updatedAt);
  return Object.fromEntries(entries.slice(0, MOST_SONGS));
}

function presetValues(settings: unknown): Tempo {
  const { speed, speedPitch, pitch } = normalizeEntry(settings);
  return { speed, speedPitch, pitch };
}

export function makePreset(name: string, settings: Tempo): TempoPreset | null {
  const short = shortName(name);
  if (!short) return null;
  const random = Math.floor(Math.random() * 10_000).toString(36);
  return { id: `tpu_${Date.now().toString(36)}${random}`, name: short, values: presetValues(settings) };
}

export function cleanPresets(stored: unknown): TempoPreset[] {
  if (!Array.isArray(stored)) return [];
  return stored.flatMap((preset: unknown) => {
    if (!isRecord(preset) || typeof preset.id !== 'string' || typeof preset.name !== 'string') return [];
    const name = shortName(preset.name);
    return name ? [{ id: preset.id, name, values: presetValues(preset.values) }] : [];
  });
}

function shortName(name: string): string {
  return name.replace(/\s+/g, ' ').trim().slice(0, LONGEST_NAME);
}

export function presetMatches({ values }: TempoPreset, settings: Tempo): boolean {
  const heard = presetValues(settings);
  return TEMPO.every((key) => values[key] === heard[key]);
}
