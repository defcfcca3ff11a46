import { afterEach, expect, test } from 'vitest';
import { followSearchPlatform, getTrackCanonicalId, isSameTrack, type SongLike } from './track-id';

afterEach(() => followSearchPlatform(() => ''));

test.each<[string, SongLike | null, string]>([
  ['id first', { platform: 'youtube', id: 'aB1', url: 'https://x/1' }, 'youtube:aB1'],
  ['address without id', { platform: 'soundcloud', id: '', url: 'https://x/1' }, 'soundcloud:https://x/1'],
  ['video id last of the three', { platform: 'ytmusic', videoId: 'V' }, 'ytmusic:V'],
  ['what it is called', { title: ' Hello ', artist: 'World', duration: 212.6 }, 'youtube:hello|world|213'],
  ['nothing known', {}, 'youtube:||0'],
  ['no song', null, ''],
])('key by %s', (_, track, key) => {
  followSearchPlatform(() => 'youtube');
  expect(getTrackCanonicalId(track)).toBe(key);
});

test('a song without platform follows the search platform', () => {
  const song = { id: 'a' };
  followSearchPlatform(() => 'soundcloud');
  expect(getTrackCanonicalId(song)).toBe('soundcloud:a');
  expect(isSameTrack(song, { id: 'a', platform: 'soundcloud' })).toBe(true);
  expect(isSameTrack(song, { id: 'a', platform: 'youtube' })).toBe(false);
});

test('no song is the same as none', () => {
  expect(isSameTrack(null, null)).toBe(false);
  expect(isSameTrack({ id: 'a' }, undefined)).toBe(false);
});
