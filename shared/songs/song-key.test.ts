import { expect, test } from 'vitest';
import { getTrackNormalizedKey, normalizeArtistName } from './song-key';

test.each([
  ['Nova', 'Night Drive (Official Video) ft. Kestrel', 'nova::night drive'],
  ['Nova feat. Kestrel', 'Night Drive (feat. Wren) [4K]', 'nova::night drive'],
  ['  NOVA ', 'Night  Drive!!', 'nova::night drive'],
  ['Nova', 'Night Drive ft. Wren (Live)', 'nova::night drive live'],
  ['Daft Tones', 'Lift the Sky - Live', 'daft tones::lift the sky live'],
  ['Вострель', 'Рассвет (Official Audio)', 'вострель::рассвет'],
  ['Nova', '', 'nova::'],
  [undefined, undefined, '::'],
])('%s, %s: %s', (artist, title, key) => {
  expect(getTrackNormalizedKey(artist, title)).toBe(key);
});

test.each([
  ['Nova VEVO', 'nova'],
  ['Nova & Kestrel', 'nova & kestrel'],
  ['Nova - Topic', 'nova -'],
  ['Recordsmith', 'recordsmith'],
  ['Вострель', 'вострель'],
  ['VEVO', ''],
])('artist %s: "%s"', (name, key) => {
  expect(normalizeArtistName(name)).toBe(key);
});
