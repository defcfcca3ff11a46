// @vitest-environment happy-dom

import { expect, test, vi } from 'vitest';
import { trimWavePeaks } from './peaks';

test.each([
  ['a song', 300, true],
  ['an hour', 3600, false],
  ['a recording that may last for hours', 0, false],
])('the waveform of %s', async (_, duration, isItsOwn) => {
  const read = vi.fn(async () => new Response(null, { status: 404 }));
  vi.stubGlobal('fetch', read);
  const song = {
    id: `local_${duration}`,
    platform: 'local',
    title: '',
    artist: '',
    thumbnail: '',
    url: '',
  } as const;
  expect(trimWavePeaks({ ...song, duration }, () => {})).toHaveLength(84);
  await new Promise((resolve) => setTimeout(resolve));
  expect(read.mock.calls).toHaveLength(isItsOwn ? 1 : 0);
});
