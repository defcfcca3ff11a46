// @vitest-environment happy-dom

import { beforeEach, expect, test, vi } from 'vitest';
import type { FileChoice } from '../../../shared/api';
import type { Track } from '../../../shared/track';
import { el } from '../../shell/elements';
import { state } from '../../shell/state';
import { saveSongAsFile } from './download-song';
import { type Effects, renderWithEffects } from './effects';

vi.mock('./effects');
vi.mock('../song-at-hand', () => ({
  knownLength: ({ duration }: Track) => duration,
  addressOnDevice: async () => 'http://127.0.0.1/copy',
}));

const asked: string[] = [];
let copySize = 0;
vi.stubGlobal('fetch', async (address: string) => {
  asked.push(address);
  if (address.endsWith('/copy')) return new Response('', { headers: { 'Content-Length': `${copySize}` } });
  return Response.json({ success: true, tempName: 'raw.wav', filename: 'Mix.mp3', directory: '/music' });
});
beforeEach(() => {
  el.nativeAudio = new Audio();
  asked.length = 0;
});

const withSpeed = (speed: number): Effects => ({ settings: { ...state.audioSettings, speed }, hq: null });

function save(duration: number, part: FileChoice, effects: Effects | null): Promise<string> {
  const url = 'https://www.youtube.com/watch?v=anhourlong1';
  const names = { title: 'Mix', artist: 'Ada', thumbnail: '' };
  const track: Track = { id: 'anhourlong1', platform: 'youtube', url, duration, ...names };
  return saveSongAsFile({ track, find: undefined }, part, effects, new AbortController().signal);
}

test('with effects, the server cuts the wanted part out of an hour before it is decoded', async () => {
  await save(3600, { start: 10, end: 40 }, withSpeed(1.5));
  expect(asked[0]).toMatch(/\/api\/download\?.*&start=10&end=40$/);
  expect(vi.mocked(renderWithEffects).mock.lastCall?.[1]).toEqual({});
});

test('what would be too long with effects is refused at once', async () => {
  await expect(save(3600, { start: 0 }, withSpeed(1))).rejects.toThrow('limit of 500 MB');
  expect(asked).toEqual([]);
  expect(await save(3600, { start: 0 }, withSpeed(1.5))).toBe('/music/Mix.mp3');
});

test('a song too large to be sent is left to the server', async () => {
  copySize = 600_000_000;
  await save(36_000, { start: 0 }, null);
  expect(asked.map((address) => new URL(address).pathname)).toEqual(['/copy', '/api/download']);
});
