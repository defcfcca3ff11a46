// @vitest-environment happy-dom

import { expect, test, vi } from 'vitest';
import { api } from '../../shell/api';
import { coverCandidatesFor } from './cover-candidates';

vi.mock(import('../../shell/api'), async (original) => ({ ...(await original()), api: vi.fn() }));

const FRAMES = 'https://i.ytimg.com/vi';

test('each picture is offered once, and a catalogue that fails takes nothing away', async () => {
  const tracks = [
    {
      id: 'aaaaaaaaaaA',
      title: 'Twin',
      thumbnail: 'https://i9.ytimg.com/vi_webp/aaaaaaaaaaA/hqdefault.webp?v=1',
    },
    { id: 'bbbbbbbbbbA', title: 'Live', thumbnail: '' },
    { id: 'ccccccccccA', title: 'Router', thumbnail: 'http://192.168.1.1/a.jpg' },
  ];
  vi.mocked(api)
    .mockRejectedValueOnce(new Error('away'))
    .mockResolvedValueOnce({ success: true, tracks } as never);
  const song = { id: 'aaaaaaaaaaA', title: 'Red', artist: '', duration: 1, url: '' };

  expect(
    await coverCandidatesFor({ ...song, thumbnail: 'https://covers.test/a.jpg', platform: 'youtube' }),
  ).toEqual([
    { address: 'https://covers.test/a.jpg', source: 'Current' },
    { address: `${FRAMES}/aaaaaaaaaaA/hqdefault.jpg`, source: 'YouTube' },
    { address: `${FRAMES}/aaaaaaaaaaA/maxresdefault.jpg`, source: 'YouTube' },
    { address: `${FRAMES}/aaaaaaaaaaA/sddefault.jpg`, source: 'YouTube' },
    { address: `${FRAMES}/bbbbbbbbbbA/hqdefault.jpg`, source: 'YouTube · Live' },
  ]);
});
