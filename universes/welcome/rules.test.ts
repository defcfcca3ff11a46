import { expect, test } from 'vitest';
import { brightnessAt, hueName, marksOf } from './look';
import { isPlaylistLink } from './playlist-step';
import { fileName } from './switches-step';

test.each([
  [12, 'dark', 24],
  [49, 'dark', 98],
  [50, 'light', 0],
  [96, 'light', 92],
] as const)('the brightness slider at %i makes the page %s', (mark, mode, brightness) => {
  expect(brightnessAt(mark)).toEqual({ mode, brightness });
  const look = { ...brightnessAt(mark), accent: '#8b5cf6', intensity: 100, intensityBg: false };
  expect(marksOf(look).b).toBe(mark);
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
