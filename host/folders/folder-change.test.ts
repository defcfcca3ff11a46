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
import { FolderMove } from './move-folder';
import { readConfig } from './platform';

let home: string;
let current: string;
const write = (path: string, text = 'x') => {
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, text);
};
const json = (path: string) => JSON.parse(readFileSync(path, 'utf8'));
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
  const move = new FolderMove(current, target);
  await move.copyDirContents();
  write(join(current, 'library.json'), '{ "local_1": { "file": "local_1.mp3" } }');
  appendFileSync(join(current, 'tracks', 'abc.opus'), ' changed');
  write(join(current, 'lyrics', 'late.lrc'), 'new');
  await move.removeDirContents();
  expect(json(join(target, 'library.json'))).toEqual({ local_1: { file: 'local_1.mp3' } });
  expect(readFileSync(join(target, 'tracks', 'abc.opus'), 'utf8')).toBe('song changed');
  expect(readFileSync(join(target, 'lyrics', 'late.lrc'), 'utf8')).toBe('new');
  expect(readdirSync(current).sort()).toEqual(['config.json', 'holiday.jpg', 'startup-cache.json']);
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

test('a folder where the application has been before keeps its songs, and the lists are joined', async () => {
  const target = join(home, 'before');
  const item = (id: string, title: string) => ({ id, file: `${id}.mp3`, title });
  write(
    join(current, 'library.json'),
    JSON.stringify({ local_1: item('local_1', 'New'), local_2: item('local_2', 'Twin') }),
  );
  write(join(current, 'library', 'local_1.mp3'), 'new song');
  write(join(current, 'library', 'local_2.mp3'), 'one twin');
  write(join(current, 'metadata.json'), '{ "abc": { "title": "Song" } }');
  write(join(current, 'custom-lyrics', 'a.lrc'), 'edited today');
  const old = item('local_3', 'Old');
  write(
    join(target, 'library.json'),
    JSON.stringify({ local_3: old, local_2: item('local_2', 'Other twin') }),
  );
  write(join(target, 'library', 'local_3.mp3'), 'old song');
  write(join(target, 'library', 'local_2.mp3'), 'the other');
  write(join(target, 'metadata.json'), '{ "abc": { "analysis": 7 }, "def": { "title": "Older" } }');
  write(join(target, 'custom-lyrics', 'a.lrc'), 'edited long ago');

  expect(await pick(target)).toMatchObject({ ok: true, moved: true });
  const songs = Object.entries<ReturnType<typeof item>>(json(join(target, 'library.json')));
  const heard = songs.map(([id, { title, file }]) => [
    id,
    title,
    readFileSync(join(target, 'library', file), 'utf8'),
  ]);
  expect(heard).toEqual([
    ['local_1', 'New', 'new song'],
    ['local_2', 'Twin', 'one twin'],
    ['local_3', 'Old', 'old song'],
    [expect.stringMatching(/^local_[\da-f]{12}$/), 'Other twin', 'the other'],
  ]);
  expect(json(join(target, 'metadata.json'))).toEqual({
    abc: { title: 'Song', analysis: 7 },
    def: { title: 'Older' },
  });
  const lyrics = readdirSync(join(target, 'custom-lyrics'))
    .sort()
    .map((name) => readFileSync(join(target, 'custom-lyrics', name), 'utf8'));
  expect(lyrics).toEqual(['edited today', 'edited long ago']);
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
