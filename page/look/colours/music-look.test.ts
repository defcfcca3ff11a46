import { expect, test } from 'vitest';
import { type MusicLook, musicLook } from './music-look';

const usual: MusicLook = {
  mode: 'dark',
  accent: '#8b5cf6',
  accentChosen: false,
  intensity: 100,
  brightness: 50,
  style: 'classic',
  intensityBg: false,
};
const painted = '{"accent":"#3FBECC","mode":"light","intensity":59.4,"brightness":140}';

test.each<[Record<string, string>, Partial<MusicLook>]>([
  [{}, {}],
  [
    { plovik_theme_mode: 'light', plovik_theme_accent: '#F28B82', plovik_palette_style: 'vibrant' },
    { mode: 'light', accent: '#f28b82', accentChosen: true, style: 'vibrant' },
  ],
  [
    { plovik_theme_intensity: '0', plovik_theme_brightness: '170' },
    { intensity: 0, brightness: 100 },
  ],
  [{ plovik_theme_accent: '#abc', plovik_palette_style: 'constructor', plovik_theme_intensity: 'x' }, {}],
  [
    { plovik_theme_mode: 'auto', plovik_theme_accent: '#F28B82', selvo_music_look_now: painted },
    { mode: 'light', accent: '#3fbecc', accentChosen: true, intensity: 59, brightness: 100 },
  ],
  [
    { plovik_theme_mode: 'auto', plovik_theme_accent: '#F28B82', selvo_music_look_now: '{"acc' },
    { accent: '#f28b82', accentChosen: true },
  ],
  // Only the automatic look is the one painted last.
  [{ plovik_theme_mode: 'dark', selvo_music_look_now: painted }, {}],
])('%j reads as %j', (stored, look) => {
  expect(musicLook((key) => stored[key])).toEqual({ ...usual, ...look });
});

test('a storage that fails holds nothing', () => {
  const fail = () => {
    throw new Error('no storage');
  };
  expect(musicLook(fail)).toEqual(usual);
});
