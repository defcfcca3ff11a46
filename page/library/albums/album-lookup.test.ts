import { expect, test } from 'vitest';
import { songByName } from './album-lookup';

test.each([
  ['Kestrel & Ann', 'Kestrel'],
  ['Kestrel feat. Ann', 'Kestrel'],
  ['Kestrel with Ann', 'Kestrel'],
  ['Kestrel Quartet', undefined],
])('on an album by Kestrel, "%s" is led by %s', (artist, lead) => {
  const song = { no: 1, disc: 1, title: 'Hover', artist, durationMs: 0 };
  expect(songByName({ id: '1', artist: 'Kestrel' }, song).leadArtist).toBe(lead);
});
