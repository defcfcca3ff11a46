import {
  appendFileSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { setImmediate } from 'node:timers/promises';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { changeDataDir, changeDownloadDir } from './folder-change';
import { copyDirContents, removeDirContents } from './move-folder';
import { readConfig } from './platform';

let home: string;
let current: string;
const write = (path: string, text = 'x') => {
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, text);
};
const pick = (dir: string, move = true) => changeDataDir({ dir, move, picked: dir }, current);

beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), 'selvo-move-'));
  for (const name of ['HOME', 'LOCALAPPDATA', 'XDG_CONFIG_HOME', 'XDG_DATA_HOME']) vi.stubEnv(name, home);
  vi.stubEnv('PLOVIK_DATA_DIR', '');
  current = join(home, 'current');
  write(join(current, 'tracks', 'abc.opus'), 'song');
  write(join(current, 'library.json'), '{}');
  write(join(current, 'config.json'), 'stays');
  write(join(current, 'startup-cache.json'), 'stays');
  write(join(current, 'holiday.jpg'), 'the listener’s own');
});
afterEach(() => {
  vi.unstubAllEnvs();
  rmSync(home, { recursive: true, force: true });
});

test('a move takes the application’s own entries along and leaves the rest', async () => {
  const target = join(home, 'new');
  expect(await pick(target)).toEqual({ ok: true, dir: target, moved: true });
  expect(readdirSync(target).sort()).toEqual(['library.json', 'tracks']);
  expect(readFileSync(join(target, 'tracks', 'abc.opus'), 'utf8')).toBe('song');
  expect(readdirSync(current).sort()).toEqual(['config.json', 'holiday.jpg', 'startup-cache.json']);
  expect(readConfig().dataDir).toBe(target);
});

test('without a move the new folder starts empty', async () => {
  const target = join(home, 'new');
  expect(await pick(target, false)).toEqual({ ok: true, dir: target, moved: false });
  expect(readdirSync(target)).toEqual([]);
  expect(readdirSync(current)).toHaveLength(5);
});

test('a link to the current folder is the current folder', async () => {
  const link = join(home, 'link');
  symlinkSync(current, link, 'junction');
  expect(await pick(link)).toEqual({ ok: true, dir: link, moved: false });
  expect(readFileSync(join(current, 'tracks', 'abc.opus'), 'utf8')).toBe('song');
  expect(readConfig().dataDir).toBeUndefined();
  expect(await pick(join(link, 'inner'))).toMatchObject({ ok: false });
});

test('nothing is deleted while the environment names the data folder', async () => {
  vi.stubEnv('PLOVIK_DATA_DIR', current);
  const target = join(home, 'new');
  expect(await pick(target)).toMatchObject({ ok: true });
  expect(readdirSync(target)).toContain('library.json');
  expect(readdirSync(current)).toHaveLength(5);
});

test('what the application writes during a move is not lost', async () => {
  const target = join(home, 'new');
  const copies = await copyDirContents(current, target);
  appendFileSync(join(current, 'library.json'), ' changed');
  write(join(current, 'lyrics', 'late.txt'), 'new');
  await removeDirContents(current, target, copies);
  expect(readFileSync(join(target, 'library.json'), 'utf8')).toBe('{} changed');
  expect(readFileSync(join(target, 'lyrics', 'late.txt'), 'utf8')).toBe('new');
  expect(readdirSync(current)).toEqual(['config.json']);
});

test('a draft that gets its name during a move doesn’t end it', async () => {
  for (let song = 0; song < 200; song++) write(join(current, 'tracks', `${song}.part`), 'draft');
  const target = join(home, 'new');
  const moving = pick(target);
  const arrived = () => existsSync(join(target, 'tracks')) && readdirSync(join(target, 'tracks')).length;
  while (!arrived()) await setImmediate();
  const last = readdirSync(join(current, 'tracks')).at(-1) ?? '';
  renameSync(join(current, 'tracks', last), join(current, 'tracks', 'song.opus'));
  expect(await moving).toMatchObject({ ok: true });
  expect(readdirSync(join(target, 'tracks'))).toContain('song.opus');
});

test('refuses folders that a move would harm, and any that was not picked', async () => {
  const error = async (dir: string, picked: string | null = dir) => {
    const result = await changeDataDir({ dir, move: true, picked }, current);
    return result.ok ? '' : result.error;
  };
  write(join(home, 'a file'));
  expect(await error('')).toBe('No folder selected');
  expect(await error(join(home, 'new'), null)).toBe('Pick the folder with the folder button');
  expect(await error(join(home, 'new'), join(home, 'other'))).toBe('Pick the folder with the folder button');
  expect(await error(join(current, 'inner'))).toBe('Choose a folder outside the current music folder');
  expect(await error(home)).toBe('Choose a folder outside the current music folder');
  expect(await error(join(home, 'a file'))).toBe('That folder is not writable');
  expect(readdirSync(current)).toHaveLength(5);
  expect(await changeDownloadDir({ dir: home, picked: null })).toMatchObject({ ok: false });
  expect(await changeDownloadDir({ dir: home, picked: home })).toEqual({ ok: true, dir: home });
});

test('a copy that fails leaves the current folder and the configuration alone', async () => {
  const target = join(home, 'new');
  write(join(target, 'tracks'), 'a file where a folder must go');
  expect(await pick(target)).toMatchObject({
    ok: false,
    error: expect.stringMatching(/^Could not move files: /),
  });
  expect(readConfig().dataDir).toBeUndefined();
  expect(readdirSync(current)).toHaveLength(5);
});
