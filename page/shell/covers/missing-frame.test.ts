import { expect, test } from 'vitest';
import { isMissingFrame } from './missing-frame';

const frame = (video: string, size: string) => `https://i.ytimg.com/vi/${video}/${size}.jpg`;
const isMissing = (src: string, [naturalWidth, naturalHeight] = [120, 90]) =>
  isMissingFrame({ src, naturalWidth: naturalWidth ?? 0, naturalHeight: naturalHeight ?? 0 });

test('a small picture in place of a large frame is none; the smallest one counts until the video is gone', () => {
  expect(isMissing(frame('aaaaaaaaaaa', 'hqdefault'), [480, 360])).toBe(false);
  expect(isMissing(frame('aaaaaaaaaaa', 'maxresdefault'))).toBe(true);
  expect(isMissing(frame('aaaaaaaaaaa', 'default'))).toBe(false);
  expect(isMissing(`${frame('aaaaaaaaaaa', 'mqdefault')}?v=1`)).toBe(true);
  expect(isMissing(frame('aaaaaaaaaaa', 'default'))).toBe(true);
  expect(isMissing('https://lh3.googleusercontent.com/cover=w120-h90')).toBe(false);
});
