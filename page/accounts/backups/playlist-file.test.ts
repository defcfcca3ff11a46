import { describe, expect, test } from 'vitest';
import { cleanSharedTrack, parsePlaylistFile, playlistFile } from './playlist-file';
import { fileName } from './save-file';

const ID = 'aB3_x-9kLmQ';
const WATCH = `https://www.youtube.com/watch?v=${ID}`;
const CLOUD = 'https://m.SoundCloud.com/ann/tide';
const video = {
  id: ID,
  platform: 'youtube',
  url: WATCH,
  thumbnail: `https://i.ytimg.com/vi/${ID}/hqdefault.jpg`,
};
const named = { title: 'Tide', artist: 'Ann' };
const toFind = { ...named, needsMatch: true };

describe('a song in a file', () => {
  test.each<[string, object, object | null]>([
    ['a name alone', named, toFind],
    ['other words for the names', { trackName: 'Tide', uploader: 'Ann' }, toFind],
    ['a video id', { ...named, id: ID, platform: 'ytmusic' }, { ...named, ...video }],
    ['a short link', { ...named, url: `https://youtu.be/${ID}` }, { ...named, ...video }],
    ['a short', { ...named, url: `https://m.youtube.com/shorts/${ID}` }, { ...named, ...video }],
    [
      'a host that only looks right',
      { ...named, url: `https://youtube.com.evil.example/watch?v=${ID}` },
      toFind,
    ],
    ['plain http', { ...named, url: WATCH.replace('https', 'http'), cover: 'http://a.example/c' }, toFind],
    ['a chart id of eleven characters', { ...named, id: 'dz_67238730' }, toFind],
    ['an album id of eleven characters', { ...named, id: '302127_1_14' }, toFind],
    ['a SoundCloud id of eleven characters', { ...named, id: ID, source: 'SoundCloud' }, toFind],
    [
      'a SoundCloud address, whatever the platform says',
      { ...named, id: 7, platform: 'youtube', url: CLOUD },
      { ...named, id: '7', platform: 'soundcloud', url: CLOUD.toLowerCase(), thumbnail: '' },
    ],
    ['SoundCloud’s front page', { ...named, url: 'https://soundcloud.com/' }, toFind],
    ['an own file', { ...named, id: 'local_abcde' }, { ...named, id: 'local_abcde', platform: 'local' }],
    ['a path for an own file', { ...named, id: '../../secret', platform: 'local' }, toFind],
    ['milliseconds', { ...named, duration: 0, durationMs: '215500' }, { ...toFind, duration: 216 }],
    ['a length beyond a day', { ...named, duration: 90_000, durationMs: 1000 }, toFind],
    ['a video without a usable title', { title: {}, id: ID }, { title: 'Unknown', artist: '', ...video }],
    ['nothing to look up', { title: ['Tide'], artist: 'Ann' }, null],
  ])('%s', (_, song, read) => {
    expect(cleanSharedTrack(song)).toEqual(read);
  });
});

test.each<[unknown, string[]]>([
  [{ playlists: [{ name: 'A', tracks: [named] }, { name: 'B' }, 7], tracks: [named] }, ['A: 1']],
  [{ title: 'A', tracks: [named, null] }, ['A: 1']],
  [[{ tracks: [] }, named], ['Imported playlist: 0']],
  [[named, named], ['Imported playlist: 2']],
  [[1, 'two'], []],
  [null, []],
])('the file %j holds %j', (file, playlists) => {
  const read = parsePlaylistFile(`\uFEFF${JSON.stringify(file)}`);
  expect(read.map(({ name, tracks }) => `${name}: ${tracks.length}`)).toEqual(playlists);
});

test('a file gives no more songs than a library can hold', () => {
  const tracks = Array.from({ length: 20_001 }, () => ({ title: 'a' }));
  const read = parsePlaylistFile(JSON.stringify(Array.from({ length: 11 }, () => ({ tracks }))));
  expect(read.map((playlist) => playlist.tracks.length)).toEqual([...Array(10).fill(20_000), 0]);
});

test('an export names nothing of this computer', () => {
  const own = 'http://127.0.0.1:4000/api/local-cover?id=local_a&token=secret';
  const tracks = [
    { ...named, id: 'local_a', url: own, thumbnail: own, path: '/home/ann/tide.mp3', duration: 61.5 },
    { ...named, id: ID, platform: 'spotify', thumbnail: own },
    { ...named, id: 'dz_67238730' },
  ];
  const file = playlistFile([{ name: ' ', cover: 'file:///home/ann/a.png', tracks }], {
    appVersion: '1.0.0',
  });
  const youtube = { platform: 'youtube', source: 'youtube' };
  expect(file.playlists).toEqual([
    {
      name: 'untitled',
      tracks: [
        { ...named, duration: 62, id: 'local_a', platform: 'local', source: 'local' },
        { ...named, id: ID, url: WATCH, ...youtube },
        { ...named, id: 'dz_67238730', url: '', ...youtube },
      ],
    },
  ]);
});

test.each([
  ['a/b:c', 'a_b_c.json'],
  ['...', 'plovik.json'],
  ['../x', '_x.json'],
])('the playlist %s is saved as %s', (name, file) => {
  expect(fileName(name, 'json')).toBe(file);
});
