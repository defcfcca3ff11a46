import { expect, test } from 'vitest';
import { downstreamHeaders, upstreamHeaders } from './audio-proxy';

const player = {
  host: '127.0.0.1:38472',
  cookie: 'page=1',
  'x-plovik-token': 'secret',
  'user-agent': 'page',
  accept: '*/*',
  range: 'bytes=100-',
};

test("a media host is asked with the resolver's headers, and never hears of the page's own", () => {
  const remembered = { 'User-Agent': 'resolver', 'Accept-Language': 'en', Cookie: 'resolver=1' };
  expect(upstreamHeaders(player, remembered, true)).toEqual({
    'user-agent': 'resolver',
    'accept-language': 'en',
    accept: '*/*',
    range: 'bytes=100-',
    origin: 'https://www.youtube.com',
    referer: 'https://www.youtube.com/',
  });
  expect(upstreamHeaders(player, undefined, false)).toEqual({
    'user-agent': 'page',
    accept: '*/*',
    range: 'bytes=100-',
  });
});

test("the answer's range reaches the player, the host's cookies and permissions don't", () => {
  const upstream = {
    'content-range': 'bytes 100-199/200',
    'set-cookie': ['a=1'],
    'access-control-allow-origin': 'https://www.youtube.com',
    'access-control-allow-credentials': 'true',
    'keep-alive': 'timeout=5',
  };
  expect(downstreamHeaders(upstream)).toEqual({
    'content-range': 'bytes 100-199/200',
    'access-control-allow-origin': '*',
  });
});
