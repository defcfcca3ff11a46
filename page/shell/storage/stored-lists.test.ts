// @vitest-environment happy-dom

import { afterEach, expect, test, vi } from 'vitest';
import { createState, state } from '../state';
import { reloadFromStorage } from './reload';
import { saveList } from './stored-lists';
import { readRecords } from './stored-records';

const blank = { id: '', title: '', artist: '', duration: 0, thumbnail: '', url: '' };
const song = {
  ...blank,
  id: 'a',
  title: 'Low Water',
  platform: 'youtube',
  addedAt: 5,
  album: 'Salt',
} as const;

afterEach(() => {
  vi.unstubAllGlobals();
  localStorage.clear();
});

test.each<[stored: unknown, read: unknown[]]>([
  [[null, 7, 'song', [], {}, song], [song]],
  [[{ id: 12, title: 1999, artist: { name: 'x' } }], [{ ...blank, id: '12', title: '1999' }]],
  [[{ id: 'a', duration: '3:20', platform: 4, addedAt: 'today', searchQuery: [] }], [{ ...blank, id: 'a' }]],
  [{ 0: song }, []],
])('the songs %j are cleaned at the start and at a reload', (stored, read) => {
  createState();
  localStorage.setItem('varnoli_history', JSON.stringify(stored));
  localStorage.setItem('varnoli_favorites', JSON.stringify(stored));
  reloadFromStorage(['varnoli_history']);
  expect(state.history).toEqual(read);
  expect(createState().favorites).toEqual(read);
});

test('a damaged playlist keeps what it has', () => {
  const stored = [
    null,
    { id: 'p', name: 2024, tracks: [null, song], cover: 1 },
    { tracks: [song] },
    { id: 'q' },
  ];
  localStorage.setItem('varnoli_playlists', JSON.stringify(stored));
  expect(createState().playlists).toEqual([
    { id: 'p', name: '2024', tracks: [song] },
    { id: expect.stringMatching(/^pl_/), name: 'Playlist', tracks: [song] },
    { id: 'q', name: 'Playlist', tracks: [] },
  ]);
});

test('other lists get the fields that their readers count on', () => {
  const stored = [null, 'x', { name: 311, fans: {}, id: [], more: true }, { name: {}, fans: 7, id: 'a' }];
  localStorage.setItem('list', JSON.stringify(stored));
  const blank: { name: string; fans: number; id?: string } = { name: '', fans: 0 };
  expect(readRecords('list', blank, ['id'])).toEqual([
    { name: '311', fans: 0, more: true },
    { name: '', fans: 7, id: 'a' },
  ]);
});

test('a saved list holds no address of this run, and titles stay as they are', () => {
  const title = 'say "http://127.0.0.1:1" \\';
  state.favorites = [{ ...song, title, thumbnail: 'http://127.0.0.1:5/api/cover?t=secret' }];
  expect(saveList('favorites')).toBe(true);
  expect(createState().favorites).toEqual([{ ...song, title }]);
});

test('a write that was lost is told', () => {
  vi.stubGlobal('localStorage', { getItem: () => '[]', setItem() {} });
  state.favorites = [song];
  expect(saveList('favorites')).toBe(false);
});
