// @vitest-environment happy-dom

import { beforeEach, expect, test, vi } from 'vitest';
import { ProfileStorage } from '../../shell/storage/profiles';
import { replaceStored } from './replace-stored';

const storage = new ProfileStorage(localStorage, 'default');

beforeEach(() => {
  localStorage.clear();
  vi.restoreAllMocks();
});

function store(entries: Record<string, string>): void {
  for (const [key, text] of Object.entries(entries)) localStorage.setItem(key, text);
}

test('what the backup lacks goes, with the notes of old moves; what no backup carries stays', () => {
  const staying = {
    plovik_custom_css: 'a',
    plovik_sync_group: 'b',
    plovik_fps_cap: 'c',
    'plovik_p:kid42abc:x': 'd',
  };
  store({
    ...staying,
    plovik_font: 'sf',
    plovik_track_trims: '{"a":1}',
    varnoli_favorites: '[1]',
    varnoli_favorites_moves: '[1]',
    varnoli_playlists_moves: '[1]',
  });
  expect(replaceStored(storage, { varnoli_playlists: '[]' })).toBe(true);
  const emptied = { plovik_track_trims: '{}', varnoli_favorites: '[]', varnoli_playlists: '[]' };
  expect({ ...localStorage }).toEqual({ ...staying, ...emptied });
});

test('what doesn’t fit is reported and keeps what it held', () => {
  store({ varnoli_playlists: '[1]' });
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  vi.spyOn(storage, 'setItem').mockImplementation((key, text) => {
    if (text.length > 4) throw new DOMException('full', 'QuotaExceededError');
    localStorage.setItem(key, text);
  });
  expect(replaceStored(storage, { varnoli_playlists: '[1,2,3]', plovik_font: 'sf' })).toBe(false);
  expect({ ...localStorage }).toEqual({ varnoli_playlists: '[1]', plovik_font: 'sf' });
});
