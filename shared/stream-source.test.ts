import { expect, test } from 'vitest';
import { pickStreamSrc } from './stream-source';

const proxyUrl = 'http://127.0.0.1:38472/api/audio-proxy?url=x&t=y';
const youtube = 'https://rr1---sn-abc.googlevideo.com/videoplayback?itag=251';

test.each([
  ['a YouTube stream', { streamUrl: youtube }, proxyUrl],
  ['the media domain itself', { streamUrl: 'https://googlevideo.com/a' }, proxyUrl],
  ['a YouTube stream without a proxy address', { streamUrl: youtube, proxyUrl: undefined }, youtube],
  ['an HLS stream', { streamUrl: `${youtube}.m3u8`, isHls: true }, `${youtube}.m3u8`],
  ['a local file', { streamUrl: youtube, isLocal: true }, youtube],
  ['another host', { streamUrl: 'https://cf-media.sndcdn.com/a.mp3' }, 'https://cf-media.sndcdn.com/a.mp3'],
  ['a look-alike host', { streamUrl: 'https://notgooglevideo.com/a' }, 'https://notgooglevideo.com/a'],
  ['no address at all', { streamUrl: '' }, ''],
])('%s', (_, stream, expected) => {
  expect(pickStreamSrc({ isLocal: false, proxyUrl, ...stream })).toBe(expected);
});
