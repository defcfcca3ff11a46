import { expect, test } from 'vitest';
import { spotifyRetryAfterSeconds } from './web-api';

test.each([
  ['2.5', 2.5],
  ['', 0],
  [undefined, 1],
  ['soon', 1],
  ['Thu, 01 Jan 2015 00:00:00 GMT', 0],
])('Retry-After "%s" waits %s s', (header, seconds) => {
  expect(spotifyRetryAfterSeconds(header)).toBe(seconds);
});
