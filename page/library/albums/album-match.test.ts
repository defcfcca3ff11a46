import { expect, test } from 'vitest';
import type { AlbumTrack } from '../../../shared/artists-and-albums';
import type { Track } from '../../../shared/track';
import { pickAlbumUpload } from './album-match';
import { isEpisodeAlbum, pickEpisode } from './episodes';

const upload = (title: string, duration: number, artist = 'somebody'): Track => ({
  id: title,
  title,
  artist,
  duration,
  thumbnail: '',
  url: '',
  platform: 'youtube',
});
const chapters = (...titles: string[]): AlbumTrack[] =>
  titles.map((title, index) => ({ no: index + 1, disc: 1, title, artist: '', durationMs: 600_000 }));

test.each([
  [206, true],
  [207, false],
  [0, false],
])('an upload that shares only the title is taken by its length of %i s: %s', (seconds, isTaken) => {
  const song = upload('Hover (Live) [Remastered] feat. X', 200, 'Kestrel Yard');
  const results = [upload('my holiday film, with hover as its music, nightcore', seconds)];
  expect(pickAlbumUpload(song, results) !== undefined).toBe(isTaken);
});

test('"Door 54" is not the "Door 5" of an album', () => {
  const song = upload('Door 5', 49, 'Quill');
  expect(pickAlbumUpload(song, [upload('Door 54', 49, 'Quill')])).toBeUndefined();
});

test('a Hindi song is not another of its length that shares its consonants', () => {
  expect(pickAlbumUpload(upload('तेरा', 240, 'मीरा'), [upload('तेरी मेरी', 240, 'मीरा')])).toBeUndefined();
});

test("a song is known by its title also where the upload's is written without points", () => {
  const found = upload('שלום - קליפ', 240, 'Some Label');
  expect(pickAlbumUpload(upload('שָׁלוֹם', 240, 'Quill'), [found])).toBe(found);
});

test.each([
  [['Kapitel 1', 'Kapitel 2', 'Teil 3', 'Ende'], true],
  [['Kapitel 1', 'Kapitel 2', 'Kapitel 3'], false],
  [['Part 1', 'Part 2', 'Teilchen', 'Chapter 4'], false],
  [['Nebel (Part 1)', 'Nebel (Part 2)', 'Nebel (Teil3)', 'Ende'], true],
])('%j is a radio play: %s', (titles, isEpisode) => {
  expect(isEpisodeAlbum(chapters(...titles))).toBe(isEpisode);
});

test('an episode is the long upload of its name or number that is nearest in length', () => {
  const results = [
    upload('Der Nebelturm, Hörprobe', 590),
    upload('Folge 120', 2400),
    upload('Der Nebelturm und zwei andere', 7000),
    upload('Hörspiel Folge 12', 2500),
  ];
  const pick = (found: Track[]) => pickEpisode('Folge 12: Der Nebelturm (Neu)', chapters(...'abcd'), found);
  expect(pick(results)).toBe(results[3]);
  expect(pick(results.slice(0, 3))).toBe(results[2]);
  expect(pick(results.slice(0, 2))).toBeUndefined();
});
