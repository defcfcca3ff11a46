// @vitest-environment happy-dom

import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { emit } from '../../shell/events';
import { noteSongStart, togglePrivateSession } from '../../shell/private-session';
import { createState } from '../../shell/state';
import { firstBatch } from './batches';
import { installId, sessionId } from './ids';
import { followListeningTime } from './listening-time';
import { askWhetherAnimeShows, check, cutPeriod, service } from './on-screen';
import { mountOptOut } from './opt-out';
import { queued, setOptedOut } from './queue';
import { flush } from './sending';

vi.mock('../../shell/settings/categories', () => ({ settingsSection: () => document.body }));

const fetched = vi.fn<typeof fetch>();
const sent = () => fetched.mock.calls.map(([, request]) => JSON.parse(String(request?.body)).events);
const told = () =>
  queued().map(({ type, name, num, universe, data }) =>
    type === 'content' ? `${data?.id} ${data?.start ? 'starts' : num}` : `${name} ${universe} ${num}`,
  );
const now = (title: string, isPlaying = true) =>
  emit('selvo:music-now', { song: { title, artist: 'Nova', art: '' }, isPlaying });

beforeAll(() => {
  vi.useFakeTimers();
  vi.stubGlobal('fetch', fetched);
  createState();
  followListeningTime();
});

beforeEach(() => {
  vi.stubGlobal('SELVO_DEV_SERVER', 'https://maker.test');
  noteSongStart(null);
  now('', false);
  localStorage.clear();
  fetched.mockReset().mockImplementation(async () => new Response('{}'));
});

test('a song is told by the minute, starts once, and is none in a private session', () => {
  now('A');
  vi.advanceTimersByTime(75_000);
  now('A', false);
  now('A');
  vi.advanceTimersByTime(5000);
  togglePrivateSession();
  noteSongStart(null);
  now('Secret');
  vi.advanceTimersByTime(90_000);
  togglePrivateSession();
  vi.advanceTimersByTime(90_000);
  now('Secret', false);
  now('Secret, renamed');
  vi.advanceTimersByTime(90_000);
  now('Secret, renamed', false);
  expect(told()).toEqual(['Nova — A starts', 'Nova — A 60', 'Nova — A 15', 'Nova — A 5']);
});

test('time on screen goes to the universe that was shown, and none to the film website', () => {
  let isAnime = false;
  askWhetherAnimeShows(() => isAnime);
  check();
  vi.advanceTimersByTime(600);
  cutPeriod();
  vi.advanceTimersByTime(1400);
  isAnime = true;
  check();
  vi.advanceTimersByTime(3000);
  isAnime = false;
  localStorage.setItem('selvo_last_universe', 'film');
  check();
  vi.advanceTimersByTime(9000);
  cutPeriod();
  expect(told()).toEqual(['musique music 0', 'time music 1', 'animes anime 0', 'time anime 3']);
});

test('the hours that the computer sleeps are no time spent here', () => {
  now('Lullaby');
  vi.setSystemTime(Date.now() + 8 * 3_600_000);
  vi.advanceTimersByTime(120_000);
  now('', false);
  expect(told()).toEqual(['starts', '0', '60', '0'].map((what) => `Nova — Lullaby ${what}`));
});

test('events leave fifty at a time; refused ones come again, and newer ones stay', async () => {
  for (let count = 0; count < 70; count++) service('s');
  fetched.mockResolvedValueOnce(new Response('', { status: 500 })).mockRejectedValueOnce(new TypeError());
  await Promise.all([flush(), flush()]);
  await flush();
  await flush();
  fetched.mockImplementationOnce(async () => {
    service('meanwhile', 'music');
    return new Response('{}');
  });
  await flush();
  expect(sent().map((events) => events.length)).toEqual([50, 50, 50, 20]);
  expect(sent()[2]).toEqual(sent()[0]);
  expect(told()).toEqual(['meanwhile music 0']);
});

test('a batch is cut to what a closing page may send', () => {
  expect(firstBatch(Array(50).fill('é'.repeat(1000)))).toHaveLength(13);
});

test.each([
  ['opted out', () => setOptedOut(true)],
  ['without a server', () => vi.stubGlobal('SELVO_DEV_SERVER', undefined)],
])('%s, nothing is measured or sent', async (_, arrange) => {
  arrange();
  service('s');
  now('B');
  await flush();
  expect([queued(), sent(), localStorage.getItem('selvo-audience-id')]).toEqual([[], [], null]);
});

test('the switch empties the queue, tells the host, and keeps the time between for itself', () => {
  const selvoAudienceOff = vi.fn();
  vi.stubGlobal('hostAPI', { selvoAudienceOff });
  mountOptOut();
  const press = () => document.getElementById('btn-audience-off')?.click();
  now('C');
  press();
  expect(queued()).toEqual([]);
  vi.advanceTimersByTime(40_000);
  press();
  vi.advanceTimersByTime(5000);
  now('C', false);
  expect([told(), selvoAudienceOff.mock.calls.flat()]).toEqual([['Nova — C 5'], [true, false]]);
});

test('a session ends after a long quiet, the install id after thirteen months', () => {
  const [install, session] = [installId(), sessionId()];
  vi.advanceTimersByTime(20 * 60_000);
  expect(sessionId()).toBe(session);
  vi.advanceTimersByTime(360 * 86_400_000);
  expect([installId() === install, sessionId() === session]).toEqual([true, false]);
  vi.advanceTimersByTime(60 * 86_400_000);
  expect(installId()).not.toBe(install);
});
