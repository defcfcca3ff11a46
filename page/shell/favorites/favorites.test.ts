// @vitest-environment happy-dom

import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Track } from '../../../shared/track';
import { on } from '../events';
import { createState, state } from '../state';
import { showToast } from '../toasts';
import {
  addFavorites,
  isFavorite,
  replaceFavorites,
  saveRenamedFavorites,
  toggleFavoriteTrack,
} from './favorites';

vi.mock('../toasts');

const song = (id: string) =>
  ({ id, title: `Song ${id}`, artist: 'Maren Oriel', platform: 'youtube' }) as Track;
const ids = () => state.favorites.map(({ id }) => id).join('');
const hearts = () => [...'abc'].filter((id) => isFavorite(song(id))).join('');

beforeEach(() => {
  localStorage.clear();
  createState();
  replaceFavorites([song('a'), song('b')]);
});
afterEach(() => vi.unstubAllGlobals());

test.each<[string, () => unknown, string, string]>([
  ['a heart', () => toggleFavoriteTrack(song('c')), 'cab', 'abc'],
  ['a heart taken back', () => toggleFavoriteTrack(song('a')), 'b', 'b'],
  ['several at once', () => addFavorites([song('b'), song('c')]), 'cab', 'abc'],
  ['another list', () => replaceFavorites([song('c')]), 'c', 'c'],
])(
  '%s is stored and announced; where the storage is full it is taken back and told',
  (_, change, list, liked) => {
    const announced = vi.fn();
    const stop = on('plovik:favorites', announced);
    const stored = localStorage.getItem('varnoli_favorites') ?? '';
    vi.stubGlobal('localStorage', { getItem: () => stored, setItem() {}, removeItem() {} });
    change();
    expect([ids(), hearts()]).toEqual(['ab', 'ab']);
    expect(vi.mocked(showToast).mock.lastCall?.[1]).toBe('error');

    vi.unstubAllGlobals();
    change();
    stop();
    expect([ids(), hearts()]).toEqual([list, liked]);
    expect(
      createState()
        .favorites.map(({ id }) => id)
        .join(''),
    ).toBe(list);
    expect(announced).toHaveBeenCalledTimes(2);
  },
);

test('a song is found by its new name once that is saved', () => {
  const [first] = state.favorites;
  Object.assign(first ?? {}, { title: 'Renamed' });
  saveRenamedFavorites();
  expect(isFavorite({ ...song('other'), title: 'Renamed' })).toBe(true);
});
