import {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  truncateSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { audioFilesIn, type FolderSongs, importAudioFiles } from './audio-import';

const SONG = 'ID3 and nothing but sound';

let home: string;
let library: string;
beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), 'selvo-import-'));
  library = join(home, 'library');
});
afterEach(() => rmSync(home, { recursive: true }));

function file(name: string, content = SONG): string {
  const path = join(home, name);
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, content);
  return path;
}

test('audio goes in under a name of its own, anything else is refused by name', async () => {
  const paths = [file('Song.MP3'), file('cover.mp3', '\x89PNG and so on, a picture'), file('empty.ogg', '')];
  const [song, ...refused] = await importAudioFiles(paths, library);
  expect(song).toMatchObject({ id: expect.stringMatching(/^local_[\da-f]{12}$/), ext: 'mp3', name: 'Song' });
  expect(refused).toEqual([
    { rejected: 'cover.mp3', why: 'not_audio' },
    { rejected: 'empty.ogg', why: 'empty' },
  ]);
  expect(readdirSync(library)).toEqual([song && 'file' in song && song.file]);
});

test('a song is copied once, and again where an earlier copy was cut off', async () => {
  const paths = [file('song.mp3'), file('elsewhere/song.mp3')];
  const [first, second] = await importAudioFiles(paths, library);
  expect(second).toEqual(first);
  const [copy = ''] = readdirSync(library);
  truncateSync(join(library, copy), 5);
  expect(await importAudioFiles(paths.slice(0, 1), library)).toEqual([first]);
  expect(readFileSync(join(library, copy), 'utf8')).toBe(SONG);
});

test('an import that fails leaves the library as it was', async () => {
  await importAudioFiles([file('old.mp3')], library);
  const before = readdirSync(library);
  const paths = [file('old.mp3'), file('new.mp3', `${SONG}!`), join(home, 'gone.mp3')];
  await expect(importAudioFiles(paths, library)).rejects.toThrow('ENOENT');
  expect(readdirSync(library)).toEqual(before);
});

test('a song too much is refused, and a smaller one after it still goes in', async () => {
  const paths = [file('a.mp3'), file('b.mp3', `${SONG}!`), file('c.mp3')];
  const answer = await importAudioFiles(paths, library, 2 * SONG.length);
  expect(answer).toMatchObject([{ name: 'a' }, { rejected: 'b.mp3', why: 'too_much' }, { name: 'c' }]);
});

async function search(folder: string, inLibrary: string[] = []): Promise<FolderSongs> {
  const found: FolderSongs = { songs: [], refused: [], known: 0, hasMore: false };
  await audioFilesIn(join(home, folder), found, (id) => inLibrary.includes(id));
  return found;
}

test('folders are searched four levels deep, without what is hidden', async () => {
  for (const name of ['a.mp3', '1/2/3/4/b.FLAC', '1/2/3/4/5/c.mp3', '.hidden/d.mp3', '.e.mp3', 'f.txt']) {
    file(join('music', name));
  }
  const songs = ['music/1/2/3/4/b.FLAC', 'music/a.mp3'].map((name) => join(home, name));
  const found = await search('music');
  expect(found.songs.sort()).toEqual(songs);
  expect(found).toMatchObject({ refused: [], known: 0, hasMore: false });
});

test('an import takes a thousand songs of a folder, whatever else lies there, and the next one goes on', async () => {
  for (let index = 0; index < 1003; index++) file(`many/${index}.ogg`);
  for (let index = 0; index < 20; index++) file(`many/${index}.mp3`, 'a download that never ended');
  const first = await search('many');
  expect(first).toMatchObject({ songs: { length: 1000 }, known: 0, hasMore: true });
  const imported = await importAudioFiles(first.songs, library);
  const second = await search(
    'many',
    imported.flatMap((song) => ('id' in song ? song.id : [])),
  );
  expect(second).toMatchObject({
    songs: { length: 3 },
    refused: { length: 20 },
    known: 1000,
    hasMore: false,
  });
  expect(first.songs).not.toContain(second.songs[0]);
});
