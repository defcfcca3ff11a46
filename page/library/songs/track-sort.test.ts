import { expect, test } from 'vitest';
import { dedupeFavoriteTracks } from '../../shell/favorites/same-song';
import { backfillAddedAt, sortLibrary, sortTracks } from './track-sort';

const songs = [
  { id: 'a', title: 'Part 10', artist: 'Zoë', duration: 200, addedAt: 2 },
  { id: 'b', title: '  ', artist: '', duration: 0, addedAt: 3 },
  { id: 'c', title: 'part 2', artist: 'zoe', duration: 90 },
  { id: 'd', title: 'Élan', artist: 'Ann', duration: 100, addedAt: 1, album: 'B', disc: 2, no: 1 },
  { id: 'e', title: 'Elan', artist: 'Ann', duration: 100, addedAt: 1, album: 'B', disc: 1, no: 10 },
  { id: 'f', title: 'Zoo', artist: 'Ann', duration: 100, addedAt: 1, album: 'b', disc: 1, no: 2 },
];

test.each([
  ['manual', 'abcdef'],
  ['no such order', 'abcdef'],
  ['added-desc', 'badefc'],
  ['added-asc', 'cdefab'],
  ['title-asc', 'decafb'],
  ['title-desc', 'facdeb'],
  ['artist-asc', 'defacb'],
  ['album-asc', 'fedcab'],
  ['duration-asc', 'cdefab'],
])('songs by %s', (mode, order) => {
  expect(
    sortTracks(songs, mode)
      .map(({ id }) => id)
      .join(''),
  ).toBe(order);
});

test('albums, playlists and artists have orders of their own', () => {
  const albums = [
    { title: 'Old', year: '1999-03-01' },
    { title: 'Undated' },
    { title: 'New', year: 2024 },
    { title: 'Also new', year: '2024' },
  ];
  const titles = (mode: string) => sortLibrary('albums', albums, mode).map(({ title }) => title);
  expect(titles('year-desc')).toEqual(['Also new', 'New', 'Old', 'Undated']);
  expect(titles('name-asc')).toEqual(['Old', 'Undated', 'New', 'Also new']);

  const playlists = [
    { name: 'B', tracks: [1] },
    { name: 'A', tracks: [1] },
    { name: 'C', tracks: [1, 2] },
  ];
  expect(sortLibrary('playlists', playlists, 'size-desc').map(({ name }) => name)).toEqual(['C', 'A', 'B']);

  const artists = [{ name: 'B' }, { name: 'A' }, { name: 'C' }];
  const plays = ({ name }: { name: string }) => (name === 'C' ? 5 : 1);
  expect(sortLibrary('artists', artists, 'plays-desc', { plays }).map(({ name }) => name)).toEqual([
    'C',
    'A',
    'B',
  ]);
});

test('songs without a time of adding get one that keeps their place', () => {
  const undated = [{ id: 'a' }, { id: 'b', addedAt: 5 }, { id: 'c' }];
  const ages = (newestFirst: boolean) => {
    const filled = backfillAddedAt(undated, newestFirst);
    const now = Math.max(...filled.map(({ addedAt = 0 }) => addedAt)) + (newestFirst ? 0 : 1000);
    return filled.map(({ addedAt = 0 }) => (addedAt === 5 ? 'kept' : now - addedAt));
  };
  expect(ages(true)).toEqual([0, 'kept', 2000]);
  expect(ages(false)).toEqual([3000, 'kept', 1000]);
  const dated = [{ addedAt: 1 }];
  expect(backfillAddedAt(dated, true)).toBe(dated);
});

test.each([null, 'songs', { length: 2 }])('%j is no list, and gets the fallbacks', (value) => {
  const list = value as never;
  expect(sortTracks(list, 'title-asc')).toEqual([]);
  expect(sortLibrary(list, list, 'title-asc')).toEqual([]);
  expect(backfillAddedAt(list, true)).toBe(value);
  expect(dedupeFavoriteTracks(list)).toBe(value);
});
