import { existsSync, mkdirSync, mkdtempSync, readdirSync, rmSync, utimesSync, writeFileSync } from 'node:fs';
import http from 'node:http';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, beforeAll, expect, expectTypeOf, test } from 'vitest';
import { ApiServer } from './api-server';
import { core, getServerToken, livePort, setUpCore } from './core';
import type { Handler } from './handler';
import { route } from './routes';
import { saveTrackMetadata, trackMetadataIndex } from './state-files';

const dataDir = mkdtempSync(path.join(tmpdir(), 'selvo-routes-'));
const server = new ApiServer(route);

beforeAll(async () => {
  setUpCore({ dataDir });
  await server.start(0);
});
afterAll(async () => {
  await server.stop();
  rmSync(dataDir, { recursive: true });
});

const address = (target: string) => `http://127.0.0.1:${livePort()}${target}`;

async function ask(method: string, target: string, body?: string): Promise<{ status: number; body: string }> {
  const headers = { 'X-Plovik-Token': getServerToken() };
  const answer = await fetch(address(target), { method, headers, body });
  return { status: answer.status, body: await answer.text() };
}

test('the compiler refuses a handler whose answer or question isn’t that of its route', () => {
  type Row = Handler<'GET /api/artist-matches'>;
  type Question = Parameters<Row>[0];
  expectTypeOf<(asked: Question) => Promise<{ success: true; artists: [] }>>().toExtend<Row>();
  expectTypeOf<(asked: Question) => Promise<{ success: true; matches: [] }>>().not.toExtend<Row>();
  expectTypeOf<Question['query']>().toHaveProperty('name');
  expectTypeOf<Question['query']>().not.toHaveProperty('title');
});

test.each([
  ['GET', '/api/state'],
  ['GET', '/api/offline-delete?id=a'],
  ['GET', '/api/clear-offline-library'],
  ['GET', '/api/search/'],
])('%s %s is no route', async (method, target) => {
  expect(await ask(method, target)).toEqual({ status: 404, body: 'Not found' });
});

/** Listens to the feed, and gives its frames as they come. */
function listen(): Promise<{ next: () => Promise<string>; leave: () => void }> {
  return new Promise((resolve, reject) => {
    http
      .get(address('/api/lyrics-stream'), { agent: false }, (feed) => {
        feed.setEncoding('utf8').on('error', () => {});
        const frames = feed[Symbol.asyncIterator]();
        resolve({ next: async () => (await frames.next()).value, leave: () => feed.destroy() });
      })
      .on('error', reject);
  });
}

test('programs that listen hear at once what plays, and then every change', async () => {
  const first = await listen();
  expect(await first.next()).toBe('data: {}\n\n');

  expect((await ask('POST', '/api/state', '{"word":"sea\\nside"}')).status).toBe(200);
  expect(await first.next()).toBe('data: {"word":"sea\\nside"}\n\n');
  expect(await ask('POST', '/api/state', '{"word":')).toMatchObject({ status: 400 });

  const second = await listen();
  expect(await second.next()).toBe('data: {"word":"sea\\nside"}\n\n');
  first.leave();
  await ask('POST', '/api/state', 'null');
  expect(await second.next()).toBe('data: null\n\n');
  second.leave();
});

test('the song cache is listed with what is known, and empties song by song or at once', async () => {
  expect(await ask('GET', '/api/offline-library')).toMatchObject({
    body: '{"success":true,"count":0,"totalBytes":0,"tracks":[]}',
  });
  const song = Buffer.alloc(60_001);
  for (const name of ['known.opus', 'dQw4w9WgXcQ.opus', 'coming.temp.opus']) {
    writeFileSync(path.join(core.cacheDir, name), song);
  }
  utimesSync(path.join(core.cacheDir, 'dQw4w9WgXcQ.opus'), 5, 5);
  writeFileSync(path.join(core.thumbnailsDir, 'known.jpg'), 'picture');
  saveTrackMetadata('known', { id: 'known', title: 'Ocean', duration: '200', platform: 'soundcloud' });

  const library = JSON.parse((await ask('GET', '/api/offline-library')).body);
  expect(library).toMatchObject({ count: 2, totalBytes: 120_002 });
  expect(library.tracks).toEqual(
    expect.arrayContaining([
      expect.objectContaining({
        title: 'Ocean',
        artist: 'Unknown artist',
        duration: 200,
        platform: 'soundcloud',
      }),
      expect.objectContaining({
        id: 'dQw4w9WgXcQ',
        title: 'dQw4w9WgXcQ',
        platform: 'youtube',
        lastPlayed: 5000,
      }),
    ]),
  );
  const known = library.tracks.find(({ id }: { id: string }) => id === 'known');
  expect(await (await fetch(known.localThumbnail)).text()).toBe('picture');

  const { streamUrl } = JSON.parse((await ask('GET', '/api/check-cache?id=known')).body);
  expect((await fetch(streamUrl)).status).toBe(200);
  await ask('POST', '/api/offline-delete?id=known');
  expect(JSON.parse((await ask('GET', '/api/check-cache?id=known')).body)).toEqual({
    cached: false,
    streamUrl: null,
  });
  expect((await fetch(known.localThumbnail)).status).toBe(404);

  saveTrackMetadata('other', {});
  await ask('POST', '/api/clear-offline-library');
  expect(readdirSync(core.cacheDir)).toEqual([]);
  expect(trackMetadataIndex.size).toBe(0);
});

test('the listener’s own files in the cache’s folders are neither listed nor cleared', async () => {
  const own = [
    ...['01 - My song.mp3', 'Intro.mp3', '01.opus'].map((name) => path.join(core.cacheDir, name)),
    ...['june.jpg', 'localcover_local_0.jpg'].map((name) => path.join(core.thumbnailsDir, name)),
  ];
  for (const file of own) writeFileSync(file, 'mine');
  expect(JSON.parse((await ask('GET', '/api/offline-library')).body).count).toBe(0);
  await ask('POST', '/api/clear-offline-library');
  expect(own.filter(existsSync)).toEqual(own);

  for (const dir of [core.cacheDir, core.thumbnailsDir]) rmSync(dir, { recursive: true });
  expect((await ask('POST', '/api/clear-offline-library')).status, 'no folder, no songs').toBe(200);
  mkdirSync(core.cacheDir);
});

test('a song that can’t be deleted is not reported as gone', async () => {
  // A folder stands for a file that the system won't give up.
  mkdirSync(path.join(core.cacheDir, 'stuck.opus'));
  saveTrackMetadata('stuck', {});
  saveTrackMetadata('gone', {});
  for (const target of ['/api/offline-delete?id=stuck', '/api/clear-offline-library']) {
    const { body } = await ask('POST', target);
    expect(JSON.parse(body)).toEqual({ success: false, error: expect.any(String) });
  }
  expect([...trackMetadataIndex.keys()]).toEqual(['stuck']);
});
