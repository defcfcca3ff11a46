// @vitest-environment happy-dom

import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { playlistRoom } from '../../shell/rights';
import { createState, state } from '../../shell/state';
import { showToast } from '../../shell/toasts';
import { importPlaylistFiles } from './import-playlists';

vi.mock('../../shell/dialogs');
vi.mock('../../shell/toasts');
vi.mock('../../shell/rights');

let asked: Set<string>;

/** The search knows every name, but fails for "down…" and finds nothing for "rare…". */
beforeEach(() => {
  vi.resetAllMocks();
  localStorage.clear();
  createState({} as Parameters<typeof createState>[0]);
  asked = new Set();
  vi.mocked(playlistRoom).mockReturnValue(true);
  vi.stubGlobal('fetch', async (address: string) => {
    const title = new URL(address).searchParams.get('q')?.replace(/ ?Ann ?/, '') ?? '';
    asked.add(title);
    if (title.startsWith('down')) return Response.json({ success: false, error: 'YouTube is unavailable' });
    const tracks = title.startsWith('rare') ? [] : [{ id: title, title, artist: 'Ann', platform: 'youtube' }];
    return Response.json({ success: true, tracks });
  });
});

function importLists(...lists: string[]): Promise<void> {
  const songsOf = (titles: string) =>
    titles.split(' ').map((title) => ({ title, artist: 'Ann', id: title === 'linked' ? 'aB3_x-9kLmQ' : '' }));
  const playlists = lists.map((titles, index) => ({ name: `List ${index}`, tracks: songsOf(titles) }));
  return importPlaylistFiles([new File([JSON.stringify({ playlists })], 'lists.json')]);
}

const made = () => state.playlists.map(({ tracks }) => tracks.map(({ title }) => title).join(' '));
const told = () => vi.mocked(showToast).mock.calls.map(([message]) => String(message));

test('songs known by name keep their places, and what is not found is counted', async () => {
  await importLists('one linked rare two', 'rare', 'three');
  expect(made()).toEqual(['one linked two', 'three']);
  expect(told()).toEqual(['Finding 5 songs on YouTube…', 'Imported 2 playlists (4 songs), 2 not found']);
});

test('a search that keeps failing is left alone, and songs with a link still arrive', async () => {
  await importLists(`${Array.from({ length: 40 }, (_, index) => `down${index}`).join(' ')} linked`);
  expect(asked.size).toBeLessThan(13);
  expect(told().slice(1)).toEqual([
    "Search isn't answering; songs without a link were left out",
    'Imported 1 playlist (1 song), 40 not found',
  ]);
});

test('songs wait for a network that leads nowhere for a while', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const answer = fetch;
  let isDown = false;
  let answersBefore = 6;
  vi.stubGlobal('fetch', async (address: string) => {
    if (address.includes('/api/reachable')) return Response.json({ success: true, isReachable: !isDown });
    isDown ||= answersBefore-- === 0;
    return isDown ? Response.json({ success: false, error: 'YouTube is unavailable' }) : answer(address);
  });
  const importing = importLists(Array.from({ length: 30 }, (_, index) => `song${index}`).join(' '));
  await vi.advanceTimersByTimeAsync(60_000);
  isDown = false;
  await vi.advanceTimersByTimeAsync(60_000);
  await importing;
  expect(told().at(-1)).toBe('Imported 1 playlist (30 songs)');
});

test('nothing found is said so', async () => {
  await importLists('rare');
  expect(told()).toEqual(['Finding 1 song on YouTube…', 'None of those songs could be found']);
});

test('an account at its limit is refused once, and before any search where it is there already', async () => {
  let refusals = 0;
  vi.mocked(playlistRoom).mockImplementation(() => state.playlists.length < 1 || !++refusals);
  await importLists('linked', 'linked', 'linked');
  expect([told(), refusals]).toEqual([['Imported 1 playlist (1 song)'], 1]);

  await importLists('one');
  expect([made(), told().length, refusals, asked.size]).toEqual([['linked'], 1, 2, 0]);
});
