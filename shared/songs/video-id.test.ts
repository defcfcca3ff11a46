import { expect, test } from 'vitest';
import { isVideoId } from './video-id';

test.each([
  ['aB3-x_9QrsE', true],
  ['dz_6723873A', true],
  ['12345678900', true],
  ['dz_67238730', false],
  ['am_14408570', false],
  ['302127_1_14', false],
  ['aB3-x_9Qrs', false],
  ['aB3-x 9QrsE', false],
  [12345678900, false],
])('%s is a video id: %s', (id, expected) => {
  expect(isVideoId(id)).toBe(expected);
});
