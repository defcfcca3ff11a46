// @vitest-environment happy-dom

import { beforeEach, expect, test, vi } from 'vitest';
import { showToast } from '../../shell/toasts';
import { getBlocks, isBlocked, toggleBlockArtist, toggleBlockSong } from './blocks';

vi.mock('../../shell/toasts');

beforeEach(() => {
  localStorage.clear();
  vi.clearAllMocks();
});

const said = () => vi.mocked(showToast).mock.calls.map(([message]) => String(message));

test('a blocked song takes its other uploads along, until it is unblocked', () => {
  const song = { id: 'one', title: 'Low Water', artist: 'Kestrel' };
  toggleBlockSong(song);
  expect(isBlocked({ ...song, id: 'other' })).toBe(true);
  toggleBlockSong({ ...song, id: 'other' });
  expect(isBlocked(song)).toBe(false);
  expect(said()).toEqual(['Blocked "Low Water": it is skipped', 'Unblocked "Low Water"']);
});

test('a name of several artists is unblocked by lifting what blocks it', () => {
  for (const name of ['Kestrel', 'Wren', 'Ida']) toggleBlockArtist(name);
  toggleBlockArtist('Kestrel x Wren');
  expect(getBlocks().artists).toEqual(['Ida']);
  expect(said().at(-1)).toBe('Unblocked Kestrel, Wren');
});

test('what cannot be blocked is neither written nor announced', () => {
  toggleBlockArtist('!!!');
  toggleBlockSong({ id: 'one', title: '' });
  expect(localStorage.length).toBe(0);
  expect(said()).toEqual([]);
});

test('a block that found no room in the storage is not called done', () => {
  vi.stubGlobal('localStorage', { getItem: () => null, setItem() {} });
  toggleBlockArtist('Kestrel');
  vi.unstubAllGlobals();
  expect(said()).toEqual(['Storage is full: some changes could not be saved']);
});

test('what a linked device wrote counts at once, and unchanged lists are read once', () => {
  expect(isBlocked({ artist: 'Wren & Kestrel' })).toBe(false);
  localStorage.setItem('plovik_blocked_artists', '["Kestrel"]');
  expect(isBlocked({ artist: 'Wren & Kestrel' })).toBe(true);
  expect(getBlocks()).toBe(getBlocks());
});

test('damaged lists keep what is readable, and the next block starts anew', () => {
  localStorage.setItem('plovik_blocked_artists', '["Kest');
  localStorage.setItem('plovik_blocked_tracks', '[null, "x", {"title": 1999}]');
  expect(getBlocks()).toEqual({ artists: [], songs: [{ id: '', title: '1999', artist: '' }] });
  toggleBlockArtist('Wren');
  expect(getBlocks().artists).toEqual(['Wren']);
});
