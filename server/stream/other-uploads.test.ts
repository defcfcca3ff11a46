import { expect, test, vi } from 'vitest';
import type { Track } from '../../shared/track';
import { searchSoundcloud } from '../catalogue/soundcloud';
import { directYoutubeSearch } from '../catalogue/youtube-page';
import { alternativeUploads, soundcloudFallback } from './other-uploads';

vi.mock('../catalogue/soundcloud');
vi.mock('../catalogue/youtube-page');

const song = (duration: number, title = 'Song') => ({ id: 'own', title, artist: 'Artist', duration });
const upload = (id: string, duration: number, title = 'Song', artist = 'Artist') =>
  ({ id, duration, title, artist, url: `sc/${id}` }) as Track;

test.each([
  [300, [336, 337, 264, 263], [336, 264]],
  [100, [115, 116, 84, 85], [115, 85]],
  [0, [10, 900, 300], [10, 900]],
  [200, [0, 999], [0]],
])('other YouTube uploads of a song of %d seconds', async (wanted, found, taken) => {
  const uploads = [upload('own', wanted), ...found.map((seconds) => upload(`id${seconds}`, seconds))];
  vi.mocked(directYoutubeSearch).mockResolvedValue(uploads);
  const addresses = taken.map((seconds) => `https://www.youtube.com/watch?v=id${seconds}`);
  expect(await alternativeUploads(song(wanted))).toEqual(addresses);
});

test('neither another song of the artist nor another artist’s song takes a song’s place', async () => {
  const uploads = [
    upload('a', 200, 'Artist - Ballad'),
    upload('b', 200, 'Song', 'Somebody'),
    upload('c', 200, 'Song (Artist cover)', 'Somebody'),
    upload('d', 200, 'Artist - Song (Lyrics)', 'Somebody'),
  ];
  vi.mocked(directYoutubeSearch).mockResolvedValue(uploads);
  vi.mocked(searchSoundcloud).mockResolvedValue(uploads);
  expect(await alternativeUploads(song(200))).toEqual(['https://www.youtube.com/watch?v=d']);
  expect(await soundcloudFallback(song(200))).toBe('sc/d');
});

test.each([
  ['Door 54', 'Door 1'],
  ['Symphony No. 5 in C Minor, Op. 67', 'Symphony No. 7 in A Major, Op. 92'],
  ['Interlude, Pt. II', 'Interlude (Part 3)'],
])('"%s" is another song than "%s"', async (title, other) => {
  const uploads = [upload('a', 200, other), upload('b', 200, title)];
  vi.mocked(directYoutubeSearch).mockResolvedValue(uploads);
  vi.mocked(searchSoundcloud).mockResolvedValue(uploads);
  expect(await alternativeUploads(song(200, title))).toEqual(['https://www.youtube.com/watch?v=b']);
  expect(await soundcloudFallback(song(200, title))).toBe('sc/b');
});

test('a song that is credited to the channel of a fan is found at its own artist', async () => {
  vi.mocked(directYoutubeSearch).mockResolvedValue([
    upload('a', 200, 'Song', 'Fan'),
    upload('b', 200, 'Song (Official Video)', 'ArtistVEVO'),
  ]);
  const wanted = { ...song(200, 'Artist - Song [Lyrics]'), artist: 'Fan of Music 99' };
  expect(await alternativeUploads(wanted)).toEqual(['https://www.youtube.com/watch?v=b']);
});

test.each([
  ['as long as the song', song(200), [upload('217s', 217), upload('216s', 216)], 'sc/216s'],
  ['at least 12 seconds near', song(100), [upload('113s', 113), upload('112s', 112)], 'sc/112s'],
  ['no preview', song(0), [upload('30s', 30), upload('32s', 32)], 'sc/32s'],
  [
    'no other version',
    song(200),
    [upload('a', 200, 'Song (slowed)'), upload('b', 200, 'Sped-Up Song')],
    null,
  ],
  ['words that only contain one', song(200), [upload('a', 200, 'Song (Discovery)')], 'sc/a'],
  ['a remix of a remix', song(200, 'Song (Remix)'), [upload('a', 200, 'Song Remix')], 'sc/a'],
])('a SoundCloud upload: %s', async (_, wanted, found, taken) => {
  vi.mocked(searchSoundcloud).mockResolvedValue(found);
  expect(await soundcloudFallback(wanted)).toBe(taken);
});

test('a song without a name is not searched for', async () => {
  const nameless = { ...song(100, ''), artist: ' ' };
  vi.mocked(searchSoundcloud).mockResolvedValue([upload('a', 100)]);
  expect([await alternativeUploads(nameless), await soundcloudFallback(nameless)]).toEqual([[], null]);
});
