import { expect, test } from 'vitest';
import { youtubeExtractTarget } from './youtube-address';
import { videoId } from './yt-fast';

const watch = (id: string) => ({ url: `https://www.youtube.com/watch?v=${id}`, youtube: true });

test.each([
  [
    'a YouTube Music song',
    'https://music.youtube.com/watch?v=abcdefghijk&si=1',
    '',
    'ytmusic',
    watch('abcdefghijk'),
  ],
  ['a short link of an unnamed platform', 'https://youtu.be/abcdefghijk?t=3', '', '', watch('abcdefghijk')],
  ['an id without an address', '', 'abcdefghijk', 'youtube', watch('abcdefghijk')],
  [
    'an id too short for a video',
    'https://example.com/a',
    'abc',
    'youtube',
    { url: 'https://example.com/a', youtube: true },
  ],
  [
    'a SoundCloud song',
    'https://soundcloud.com/a/b',
    '123456789',
    'soundcloud',
    { url: 'https://soundcloud.com/a/b', youtube: false },
  ],
  [
    'a host that only looks like YouTube',
    'https://notyoutube.com/watch?v=abcdefghijk',
    '1',
    'soundcloud',
    { url: 'https://notyoutube.com/watch?v=abcdefghijk', youtube: false },
  ],
])('yt-dlp is given the plain page of %s', (_, address, id, platform, target) => {
  expect(youtubeExtractTarget(address, id, platform)).toEqual(target);
});

test.each([
  ['abcdefghi-_', 'abcdefghi-_'],
  ['https://www.youtube.com/watch?list=x&v=abcdefghijk&t=1', 'abcdefghijk'],
  ['https://youtu.be/abcdefghijk#a', 'abcdefghijk'],
  ['https://www.youtube.com/shorts/abcdefghijk', 'abcdefghijk'],
  ['abcdefghijkl', null],
  ['abcdefghij', null],
])('the video id in %s', (text, id) => {
  expect(videoId(text)).toBe(id);
});
