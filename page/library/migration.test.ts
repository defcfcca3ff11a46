// @vitest-environment happy-dom
import { beforeEach, expect, test } from 'vitest';
import { createState } from '../shell/state';
import { readPlaylists, readSongs } from '../shell/storage/stored-songs';
import { migrateAddedAt } from './migration';

const song = (title: string) => ({ id: title, title, artist: 'Ann', platform: 'youtube' });

function startWith(favorites: string, playlists: string): void {
  localStorage.setItem('varnoli_favorites', favorites);
  localStorage.setItem('varnoli_playlists', playlists);
  createState();
  migrateAddedAt();
}

beforeEach(() => localStorage.clear());

test('old lists are stored again with dates in their order, and each favourite once', () => {
  const tracks = [song('One'), song('Two')];
  startWith(JSON.stringify([...tracks, song('One')]), JSON.stringify([{ id: 'pl_1', name: 'Old', tracks }]));
  const steps = (list: { addedAt?: number }[] = []) =>
    list.map(({ addedAt }) => Number(addedAt) - Number(list[0]?.addedAt));
  expect(steps(readSongs('varnoli_favorites'))).toEqual([0, -1000]);
  expect(steps(readPlaylists()[0]?.tracks)).toEqual([0, 1000]);
});

test('a list that needs nothing is not written', () => {
  const stored = JSON.stringify([{ ...song('One'), addedAt: 5 }], null, 1);
  startWith(stored, '[]');
  expect(localStorage.getItem('varnoli_favorites')).toBe(stored);
});
