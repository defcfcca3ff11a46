import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, beforeEach, expect, test, vi } from 'vitest';
import { core, setUpCore } from './core';
import {
  loadStateFiles,
  readJsonFile,
  saveStartupCache,
  saveTrackMetadata,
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
