import { existsSync, mkdtempSync, rmSync, statSync, utimesSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { core, setUpCore } from '../core';
import { trackMetadataIndex } from '../state-files';
import { dropCachedPreviews, findCachedFile, pruneDiskCache } from './song-cache';

const home = mkdtempSync(path.join(tmpdir(), 'selvo-songs-'));
beforeAll(() => setUpCore({ dataDir: home }));
afterAll(() => rmSync(home, { recursive: true }));

function store(name: string, bytes: number, minutesAgo = 0): string {
  const file = path.join(core.cacheDir, name);
  writeFileSync(file, Buffer.alloc(bytes));
  const time = new Date(Date.now() - minutesAgo * 60_000);
  utimesSync(file, time, time);
  return file;
}

test('a song is found in its best form, under its id or its cleaned id, and marked as used', async () => {
  store('yt_song.opus', 60_000);
  const old = store('yt_song.webm', 60_001, 90);
  store('yt_song.mp3', 90_000);
  expect(await findCachedFile('yt:song')).toBe(old);
  expect(await findCachedFile('yt_song')).toBe(old);
  expect(Date.now() - statSync(old).mtimeMs).toBeLessThan(60_000);
  expect(await findCachedFile('other')).toBe(null);
  expect(await findCachedFile('')).toBe(null);
  expect(await findCachedFile('too-long-for-a-file-'.repeat(20))).toBe(null);
});

test('a copy of another size than noted is damaged, and dropped', async () => {
  const file = store('cut.opus', 90_000);
  trackMetadataIndex.set('cut', { title: 'Cut', fileSize: 90_000 });
  expect(await findCachedFile('cut')).toBe(file);
  trackMetadataIndex.set('cut', { title: 'Cut', fileSize: 90_001 });
  expect(await findCachedFile('cut')).toBe(null);
  expect(existsSync(file)).toBe(false);
  expect(trackMetadataIndex.get('cut')).toEqual({ title: 'Cut' });
  trackMetadataIndex.clear();
});

test('at the start, stored previews and what a crash left behind go', async () => {
  const files = {
    stale: store('a.temp.opus', 90_000, 11),
    growing: store('b.temp.opus', 10, 9),
    empty: store('dQw4w9WgXcQ.opus', 999),
    short: store('d.opus', 1000),
    ownList: store('mine.m3u', 20),
    ownDraft: store('My song.temp.mp3', 90_000, 11),
    preview: store('preview.opus', 90_000),
    song: store('song.opus', 90_000),
  };
  const soundcloud = { platform: 'soundcloud', duration: '180' };
  trackMetadataIndex
    .set('preview', { ...soundcloud, fileSize: 1_728_000 })
    .set('song', { ...soundcloud, fileSize: 1_728_001 })
    .set('short', { ...soundcloud, duration: 59, fileSize: 1 })
    .set('video', { ...soundcloud, platform: 'youtube', fileSize: 1 })
    .set('analysed', { analysis: {} });
  await dropCachedPreviews();
  await pruneDiskCache();
  const left = Object.entries(files).filter(([, file]) => existsSync(file));
  expect(left.map(([name]) => name)).toEqual(['growing', 'short', 'ownList', 'ownDraft', 'song']);
  expect([...trackMetadataIndex.keys()]).toEqual(['song', 'short', 'video', 'analysed']);
});
