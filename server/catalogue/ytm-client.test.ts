import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { searchCache, setUpCore } from '../core';
import { requestText } from '../outside/request-text';
import { linkedCredit, parseYtmDuration } from './ytm-answer';
import {
  searchYtmMixed,
  searchYtmSongs,
  searchYtmTracks,
  YTM_VIDEOS_PARAMS,
  ytmCorrectedQuery,
} from './ytm-client';
import { parseYtmSongs } from './ytm-songs';

vi.mock('../outside/request-text');

const runs = (text: string) => ({ runs: text.split(/( • )/).map((part) => ({ text: part })) });
const column = (text: string) => ({ musicResponsiveListItemFlexColumnRenderer: { text: runs(text) } });
const row = (videoId: string, title: string, about: string) => ({
  musicResponsiveListItemRenderer: {
    playlistItemData: { videoId },
    flexColumns: [column(title), column(about)],
    thumbnail: {
      musicThumbnailRenderer: { thumbnail: { thumbnails: [{ url: 'https://p.example/a=w60-h60-l90-rj' }] } },
    },
  },
});
const answer = (rows: unknown[]) => {
  const sections = { sectionListRenderer: { contents: [{ musicShelfRenderer: { contents: rows } }] } };
  return { contents: { tabbedSearchResultsRenderer: { tabs: [{ tabRenderer: { content: sections } }] } } };
};
const rows = (kind: string, count: number, about = 'Nova • Album • 3:20') =>
  Array.from({ length: count }, (_, i) => row(`${kind}${i}`.padEnd(11, '_'), `${kind} ${i}`, about));

/** What YouTube Music has, by kind. A status stands for a refusal. */
let music: { songs: unknown[] | number; videos: unknown[] | number };

const home = mkdtempSync(path.join(tmpdir(), 'selvo-ytm-'));
beforeAll(() => setUpCore({ dataDir: home }));
afterAll(() => rmSync(home, { recursive: true }));
beforeEach(() => {
  searchCache.clear();
  vi.mocked(requestText).mockImplementation(async (_, { body = '' }) => {
    const found = JSON.parse(body).params === YTM_VIDEOS_PARAMS ? music.videos : music.songs;
    if (typeof found === 'number') return { status: found, text: '' };
    return { status: 200, text: JSON.stringify(answer(found)) };
  });
});

test.each([
  ['Song • Artist - Topic • Album • 3:20', { artist: 'Artist', album: 'Album', duration: 200 }],
  ['Artist • 1.2B views • 4:08', { artist: 'Artist', album: '1.2B views', duration: 248 }],
  ['Video • Artist', { artist: 'Artist', album: '', duration: 0 }],
  ['Song', { artist: 'Unknown Artist', album: '', duration: 0 }],
])('a row that says "%s"', (about, song) => {
  expect(parseYtmSongs(answer([row('songsong001', 'Rain', about)]))).toMatchObject([
    { ...song, thumbnail: 'https://p.example/a=w544-h544' },
  ]);
});

test.each([
  ['Salt, Rope & Tide', 'Salt, Rope & Tide', 'Salt, Rope & Tide'],
  ['Osk, The Ferryman & Wren', 'Osk, The Ferryman', 'Osk, The Ferryman'],
  ['Nova, The Low Meridian', 'Nova', 'Nova'],
  ['Nova, Wren & Kim', 'Nova', undefined],
  ['Nobody & Nova', 'Nova', undefined],
])('"%s" with a link to "%s" names %s first', (credit, name, leadArtist) => {
  expect(linkedCredit(credit, { id: 'UC1', name })).toEqual({
    artistId: 'UC1',
    ...(leadArtist && { leadArtist }),
  });
});

test('rows that are no songs are left out', () => {
  const poor = [
    row('short', 'Rain', ''),
    row('songsong001', '', ''),
    row('songsong001', 'Jingle', 'A • 0:25'),
  ];
  expect(parseYtmSongs(answer(poor))).toEqual([]);
  expect(parseYtmSongs({ contents: 'moved' })).toEqual([]);
});

test.each([
  ['4:8', 248],
  ['0:01:05', 65],
  ['12', 0],
  ['1:2:3:4', 0],
])('%s lasts %d seconds', (text, seconds) => {
  expect(parseYtmDuration(text)).toBe(seconds);
});

test.each([
  [8, 10, 5, 6, 3],
  [20, 30, 30, 14, 7],
  [8, 0, 5, 0, 3],
  [20, 0, 5, 0, 5],
])('limit %d with %d songs and %d videos: %d and %d', async (limit, songs, videos, wanted, extra) => {
  music = { songs: rows('song', songs), videos: rows('video', videos) };
  const found = await searchYtmMixed('rain', limit);
  expect(found.filter(({ id }) => id.startsWith('song'))).toHaveLength(wanted);
  expect(found.filter(({ id }) => id.startsWith('video'))).toHaveLength(extra);
});

test('missing videos leave the songs, missing songs fail the search', async () => {
  music = { songs: rows('song', 2), videos: 503 };
  expect(await searchYtmMixed('rain', 8)).toHaveLength(2);
  music = { songs: 503, videos: rows('video', 2) };
  await expect(searchYtmMixed('rain', 8)).rejects.toThrow('ytmusic status 503');
});

test('music videos stand in for songs, without their view count', async () => {
  music = { songs: [], videos: rows('video', 1, 'Nova • 3M views • 4:08') };
  expect(await searchYtmSongs('rain')).toMatchObject([{ artist: 'Nova', album: '', duration: 248 }]);
});

test('recommendations get whole songs, once per search', async () => {
  music = { songs: rows('song', 3, 'Nova • Album'), videos: [] };
  const first = await searchYtmTracks('Rain ', 2);
  expect(first).toHaveLength(2);
  expect(first[0]).toMatchObject({ duration: 180, platform: 'youtube' });
  expect(first[0]).not.toHaveProperty('album');
  music = { songs: 503, videos: 503 };
  expect(await searchYtmTracks('rain', 2)).toBe(first);
});

test.each([
  ['nihgt drive', 'night drive'],
  ['Night Drive', ''],
])('a search for "%s" is corrected to "%s"', async (typed, corrected) => {
  const box = { didYouMeanRenderer: { correctedQuery: { runs: [{ text: 'night drive' }] } } };
  vi.mocked(requestText).mockResolvedValue({ status: 200, text: JSON.stringify(box) });
  expect(await ytmCorrectedQuery(typed)).toBe(corrected);
});
