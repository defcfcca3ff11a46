// @vitest-environment happy-dom

import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { createState, state } from '../state';
import { reloadFromStorage } from './reload';
import { moveInList, saveList } from './stored-lists';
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
  vi.useRealTimers();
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
  state.history = [{ ...song, title, thumbnail: 'http://127.0.0.1:5/api/cover?t=secret' }];
  expect(saveList('history')).toBe(true);
  expect(createState().history).toEqual([{ ...song, title }]);
});

test('a write that was lost is told', () => {
  vi.stubGlobal('localStorage', { getItem: () => '[]', setItem() {} });
  state.history = [song];
  expect(saveList('history')).toBe(false);
});

describe('a move in a long list', () => {
  const songs = Array.from({ length: 1000 }, (_, index) => ({ ...song, id: `s${index}` }));
  const firstIds = (tracks: readonly { id: string }[] = []) => tracks.slice(0, 4).map(({ id }) => id);
  const written = () => firstIds(JSON.parse(localStorage.getItem('varnoli_playlists') ?? '')[0].tracks);
  const moveInLong = (from: number, to: number) =>
    moveInList('playlists', state.playlists[0]?.tracks ?? [], from, to, 'long');
  const store = (tracks: object[]) => {
    localStorage.setItem('varnoli_playlists', JSON.stringify([{ id: 'long', tracks }, { id: 'other' }]));
    reloadFromStorage(['varnoli_playlists']);
  };

  beforeEach(() => {
    vi.useFakeTimers();
    store(songs);
    moveInLong(0, 2);
    moveInLong(3, 0);
  });

  test('is there at the next start, also where the list was never written', () => {
    moveInList('playlists', state.playlists, 0, 1);
    expect(written()).toEqual(['s0', 's1', 's2', 's3']);
    expect(firstIds(createState().playlists[1]?.tracks)).toEqual(['s3', 's1', 's2', 's0']);
  });

  test('is taken back where the storage has no room for it', () => {
    const { getItem } = localStorage;
    vi.stubGlobal('localStorage', { getItem: getItem.bind(localStorage), setItem() {} });
    moveInLong(0, 2);
    expect(firstIds(state.playlists[0]?.tracks)).toEqual(['s3', 's1', 's2', 's0']);
  });

  test('is written when the hand rests, and not made a second time', () => {
    vi.advanceTimersByTime(900);
    window.dispatchEvent(new Event('pointermove'));
    vi.advanceTimersByTime(900);
    expect(written()).toEqual(['s0', 's1', 's2', 's3']);
    vi.advanceTimersByTime(100);
    expect(written()).toEqual(['s3', 's1', 's2', 's0']);
    expect(firstIds(createState().playlists[0]?.tracks)).toEqual(written());
  });

  test('finds its song in what another device stored meanwhile, and spares the others', () => {
    store([{ ...song, id: 'new' }, ...songs.toSpliced(3, 1)]);
    window.dispatchEvent(new Event('beforeunload'));
    expect(written()).toEqual(['new', 's1', 's0', 's2']);
  });
});
