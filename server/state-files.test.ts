import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, beforeEach, expect, test, vi } from 'vitest';
import { core, setUpCore } from './core';
import { libraryIndex, loadLibrary } from './local/library-index';
import { dropCachedPreviews } from './songs/song-cache';
import {
  loadStateFiles,
  readJsonFile,
  saveStartupCache,
  saveTrackMetadata,
  startupCache,
  trackMetadataIndex,
  writeJsonFile,
} from './state-files';

/** What Windows does while a virus scanner holds a file open. */
const refused = vi.hoisted(() => new Set<string>());
vi.mock('node:fs', async (original) => {
  const fs = await original<typeof import('node:fs')>();
  const refusing = (name: 'renameSync' | 'copyFileSync') => (from: string, to: string) => {
    if (refused.has(name)) throw new Error(`${name} refused`);
    fs[name](from, to);
  };
  return { ...fs, renameSync: refusing('renameSync'), copyFileSync: refusing('copyFileSync') };
});

const home = mkdtempSync(path.join(tmpdir(), 'selvo-state-'));
let logged: string[] = [];

beforeEach(() => {
  logged = [];
  refused.clear();
  const dataDir = mkdtempSync(path.join(home, 'run-'));
  setUpCore({ dataDir, log: (level, message) => logged.push(`${level} ${message}`) });
  loadStateFiles();
});
afterAll(() => rmSync(home, { recursive: true }));

const stateFiles = () => readdirSync(core.dataDir).filter((name) => name.includes('json'));
const stored = (file: string) => JSON.parse(readFileSync(file, 'utf8'));

test('a song keeps the fields that a later save does not mention', () => {
  saveTrackMetadata('constructor', { analysis: { tempo: 120 } });
  saveTrackMetadata('constructor', { title: 'Ocean', duration: '200' });
  saveTrackMetadata('__proto__', { title: 'nothing' });
  saveTrackMetadata('', { title: 'nothing' });

  const expected = { constructor: { analysis: { tempo: 120 }, title: 'Ocean', duration: '200' } };
  expect(stored(core.metadataPath)).toMatchObject(expected);
  expect(stateFiles()).toEqual(['metadata.json']);

  loadStateFiles();
  expect([...trackMetadataIndex.keys()]).toEqual(['constructor']);
});

test('a file cut off halfway is set aside, and one that holds no object is replaced by the next save', () => {
  const half = '{"song": {"title": "Oc';
  writeFileSync(core.metadataPath, half);
  expect(readJsonFile(core.metadataPath)).toEqual({});
  const [aside = ''] = stateFiles();
  expect(aside).toMatch(/^metadata\.json\.broken-\d+$/);
  expect(readFileSync(path.join(core.dataDir, aside), 'utf8')).toBe(half);

  writeFileSync(core.metadataPath, '[]');
  expect(readJsonFile(core.metadataPath)).toEqual({});
  expect(readFileSync(core.metadataPath, 'utf8')).toBe('[]');
});

test('what a damaged file still holds whole is kept', () => {
  const songs = ['one', 'two', 'three'].map((id) => [
    id,
    { title: `{ ${id} }`, analysis: { beats: [1, 2] } },
  ]);
  writeJsonFile(core.metadataPath, Object.fromEntries(songs));
  const text = readFileSync(core.metadataPath, 'utf8');
  writeFileSync(core.metadataPath, text.slice(0, text.indexOf('{ three }')));
  loadStateFiles();
  expect([...trackMetadataIndex]).toEqual(songs.slice(0, 2));

  writeFileSync(core.metadataPath, text.replace('{ two }', '\0"\0'));
  loadStateFiles();
  expect([...trackMetadataIndex]).toEqual([songs[0], songs[2]]);
});

test('hot picks are kept for the next start only while they are fresh', () => {
  const sc = { id: 'client', at: 1 };
  saveStartupCache({ sc, hot: { data: ['song'], expires: Date.now() + 60_000 } });
  expect(stored(core.startupCachePath).hot.data).toEqual(['song']);
  saveStartupCache({ hot: { data: ['song'], expires: Date.now() - 1 } });
  expect(stored(core.startupCachePath)).toEqual({ sc, hot: null });
});

test('while a file can not be replaced it is written in place', () => {
  refused.add('renameSync');
  writeJsonFile(core.metadataPath, { song: {} });
  expect(stored(core.metadataPath)).toEqual({ song: {} });
  expect(stateFiles()).toEqual(['metadata.json']);
});

test('the only copy of a broken file is never written over', () => {
  writeFileSync(core.metadataPath, 'half');
  refused.add('renameSync');
  loadStateFiles();
  expect(stateFiles().filter((name) => name.includes('.broken-'))).toHaveLength(1);

  refused.add('copyFileSync');
  loadStateFiles();
  saveTrackMetadata('song', { title: 'Ocean' });
  expect(readFileSync(core.metadataPath, 'utf8')).toBe('half');
  expect(logged.at(-1)).toMatch(/^error metadata\.json can't be set aside either/);
  expect(trackMetadataIndex.get('song')?.title).toBe('Ocean');
});

test.each([
  ['a time', { sc: { id: 'client', at: { valueOf: 0 } } }, { sc: { id: 'client', at: 0 }, hot: null }],
  ['an end', { hot: { data: {}, expires: { toString: 0 } } }, { sc: null, hot: null }],
  ['everything', { sc: [7], hot: 'soon' }, { sc: null, hot: null }],
])('a startup cache with %s of the wrong type stops no start', (_, cache, read) => {
  writeFileSync(core.startupCachePath, JSON.stringify(cache));
  loadStateFiles();
  expect(startupCache).toEqual(read);
});

test('of a damaged entry everything is kept that can be read', async () => {
  const analysis = { tempo: 120 };
  const song = { title: 'Ocean', duration: { toString: 0 }, fileSize: [], platform: 'soundcloud', analysis };
  writeFileSync(core.metadataPath, JSON.stringify({ song, other: 7 }));
  loadStateFiles();
  await dropCachedPreviews();
  expect([...trackMetadataIndex]).toEqual([['song', { title: 'Ocean', platform: 'soundcloud', analysis }]]);

  writeFileSync(
    core.libraryPath,
    JSON.stringify({ own: { file: '../own.mp3', title: 5 }, other: { file: 5 } }),
  );
  loadLibrary();
  expect([...libraryIndex.values()]).toMatchObject([{ id: 'own', file: 'own.mp3', title: '' }]);
});
