// @vitest-environment happy-dom

import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Track } from '../../../shared/track';
import type { Playlist } from '../../shell/records';
import { playlistRoom } from '../../shell/rights';
import { createState, state } from '../../shell/state';
import { reloadFromStorage } from '../../shell/storage/reload';
import { showToast } from '../../shell/toasts';
import { removePlaylistDuplicates } from './duplicates';
import { addToPlaylist, createPlaylist } from './playlists';
import { deleteCurrentPlaylist, removeTrackFromCurrentPlaylist } from './removing';
import { undoDelete } from './undo';

vi.mock('../../shell/toasts');
vi.mock('../../shell/rights', { spy: true });

/** A playlist is written as the letters of its songs. */
const songsOf = (letters: string) => [...letters].map((id) => ({ id, platform: 'youtube' }) as Track);
const lettersOf = (playlists: Playlist[]) =>
  playlists.map(({ tracks }) => tracks.map(({ id }) => id).join(''));
const shown = () => lettersOf(state.playlists);
const stored = () => lettersOf(JSON.parse(localStorage.getItem('varnoli_playlists') ?? '[]'));
const lastToast = () => vi.mocked(showToast).mock.lastCall ?? [];
const undo = () => lastToast()[3]?.run();
const remove = (place: number) => removeTrackFromCurrentPlaylist(state.playlists[0]?.tracks[place] as Track);

function sync(...lists: string[]): void {
  const playlists = lists.map((letters, index) => ({ id: `p${index}`, tracks: songsOf(letters) }));
  localStorage.setItem('varnoli_playlists', JSON.stringify(playlists));
  reloadFromStorage(['varnoli_playlists']);
  undoDelete.reapply();
}

beforeEach(() => {
  createState().currentPlaylistId = 'p0';
  sync('abac', 'z');
});
afterEach(() => {
  undoDelete.flush();
  vi.unstubAllGlobals();
});

test('a removal is stored when its button is gone, and cannot be undone then', () => {
  remove(2);
  expect([shown()[0], stored()[0]]).toEqual(['abc', 'abac']);
  lastToast()[3]?.gone?.();
  undo();
  expect([shown()[0], stored()[0]]).toEqual(['abc', 'abc']);
});

test('a second deletion stores the first, and only itself is undone', () => {
  remove(1);
  deleteCurrentPlaylist();
  expect([shown(), stored()]).toEqual([['z'], ['aac', 'z']]);
  undo();
  expect(shown()).toEqual(['aac', 'z']);
});

test('a song that is added again while its removal waits stays, whatever another device does', () => {
  remove(1);
  const isOffered = () => lastToast()[3]?.signal?.aborted === false;
  expect(isOffered()).toBe(true);
  addToPlaylist(state.playlists[0] as Playlist, songsOf('b'));
  expect(isOffered()).toBe(false);
  sync('aacbx');
  expect(shown()).toEqual(['aacbx']);
  undo();
  expect(stored()).toEqual(['aacbx']);
});

test.each([
  ['nothing', 2, 'abac', 'abc', 'abac'],
  ['moved it', 1, 'aacb', 'aac', 'aacb'],
  ['removed it too', 1, 'aac', 'aac', 'aac'],
  ['removed that copy too', 2, 'abc', 'abc', 'abc'],
])('while a removal waits, another device has done: %s', (_, place, theirs, waiting, undone) => {
  remove(place);
  sync(theirs);
  expect(shown()).toEqual([waiting]);
  undo();
  expect(stored()).toEqual([undone]);
});

test('the first copy of every song stays', () => {
  sync('ababa');
  removePlaylistDuplicates();
  expect(stored()).toEqual(['ab']);
  expect(String(lastToast()[0])).toBe('Removed 3 duplicates');
});

test('a playlist that finds no room in the storage is not made', () => {
  vi.stubGlobal('localStorage', { getItem: () => '[]', setItem() {} });
  expect(createPlaylist('Large', songsOf('xy'))).toBeNull();
  expect(shown()).toEqual(['abac', 'z']);
  expect(lastToast()[1]).toBe('error');
});

test('nor is one for which the account has no room', () => {
  vi.mocked(playlistRoom).mockReturnValueOnce(false);
  expect(createPlaylist('One more')).toBeNull();
  expect(stored()).toEqual(['abac', 'z']);
});
