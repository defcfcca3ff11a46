import { expect, test } from 'vitest';
import { coloursOf, hueName, readyMadeLook } from './look';
import { isPlaylistLink } from './playlist-step';
import { fileName } from './switches-step';

test('every look has all its colours, mixed ones too; half brightness counts as light', () => {
  for (const preset of ['dark', 'light', 'discord', 'light-purple-vibrant']) {
    const look = readyMadeLook(preset);
    expect(look && Object.values(coloursOf(look)).every(Boolean)).toBe(true);
  }
  const mixed = (b: number) => coloursOf({ preset: 'custom', h: 200, b, s: 60 });
  expect(mixed(50)).toMatchObject({ '--text-color': '#211f24', '--container-fill': 'hsl(200 24% 36%)' });
  expect(mixed(49)).toMatchObject({ '--text-color': '#f4effa', '--container-fill': 'hsl(200 24% 63%)' });
  expect(Object.values(mixed(49)).every(Boolean)).toBe(true);
});

test.each([
  [0, 'Rouge'],
  [25, 'Ambre'],
  [260, 'Violet'],
  [334, 'Rose'],
  [360, 'Rouge'],
])('hue %i is called %s', (hue, name) => expect(hueName(hue)).toBe(name));

test.each([
  ['file:///home/me/Mes%20photos/mer%20%26%20ciel.jpg?v=2', 'mer & ciel.jpg'],
  ['blob:null/1234#vagues.mp4', 'vagues.mp4'],
  ['C:\\Images\\100%.png', '100%.png'],
])('the background %s shows as %s', (address, name) => expect(fileName(address)).toBe(name));

test.each([
  ['look: https://open.spotify.com/intl-fr/playlist/37i9dQZF1DX?si=1', true],
  ['spotify:playlist:37i9dQZF1DX', true],
  ['see spotify:playlist:37i9dQZF1DX', false],
  ['https://open.spotify.com/album/37i9dQZF1DX', false],
])('%s is a playlist link: %s', (text, expected) => expect(isPlaylistLink(text)).toBe(expected));
