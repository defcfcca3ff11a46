import { expect, test } from 'vitest';
import { cleanStoredPlaylists, cleanStoredTrack } from './outside-songs';

test.each([
  ['https://i.example/a b.jpg', true],
  ['http://i.example/a.jpg', true],
  ['file:///home/lea/a.jpg', true],
  ['file:///C:/Music/a.jpg', true],
  [
    'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
    true,
  ],
  ['data:image/png;base64,AAAA', false],
  ['file://evil.example/share/a.jpg', false],
  ['file:////evil.example/share/a.jpg', false],
  ['file:\\\\evil.example\\share\\a.jpg', false],
  ['file:///%5Cevil.example/a.jpg', false],
  ['javascript:alert(1)', false],
  ['data:text/html,<p>', false],
  ['a.jpg', false],
])('the address %s stays on a song and a playlist: %s', (address, stays) => {
  const kept = stays ? address : undefined;
  expect(cleanStoredTrack({ id: 'a', thumbnail: address })?.thumbnail).toBe(kept);
  expect(cleanStoredPlaylists([{ cover: address }])?.[0]?.cover).toBe(kept);
});

test('a song keeps only flat fields with plain names and of a bounded size', () => {
  const song = cleanStoredTrack({
    id: 'a',
    title: 't'.repeat(3000),
    duration: Number.POSITIVE_INFINITY,
    isExplicit: true,
    platform: 'deezer',
    nested: { a: 1 },
    'odd name': 1,
    cover: `data:image/png;${'A'.repeat(300_000)}`,
  });
  expect(song).toEqual({ id: 'a', title: 't'.repeat(2048), isExplicit: true, platform: 'youtube' });

  const many = Object.fromEntries(Array.from({ length: 70 }, (_, index) => [`f${index}`, index]));
  expect(Object.keys(cleanStoredTrack({ id: 'a', refused: null, ...many }) ?? {})).toHaveLength(59);
});

test.each([[null], ['song'], [[{ id: 'a' }]], [{ album: 'Alone' }]])('%j is no song', (value) => {
  expect(cleanStoredTrack(value)).toBeNull();
});

test('every playlist gets an id of its own, a name and a list of songs', () => {
  const playlists = cleanStoredPlaylists([
    { id: 'same', name: ' Road\ntrip ', tracks: [{ id: 'a' }, 7], description: 'Loud', owner: {} },
    { id: 'same' },
    { id: 'x'.repeat(65), tracks: 'none' },
    'playlist',
  ]);
  const renewed = { id: expect.stringMatching(/^pl_\w+$/), name: 'untitled', tracks: [] };
  expect(playlists).toEqual([
    { id: 'same', name: 'Road trip', tracks: [{ id: 'a' }], description: 'Loud' },
    renewed,
    renewed,
  ]);
  expect(cleanStoredPlaylists({})).toBeNull();
});
