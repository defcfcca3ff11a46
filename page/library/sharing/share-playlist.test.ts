// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { copyText } from '../../shell/clipboard';
import { createState, state } from '../../shell/state';
import { PlovikShare } from './plovik-share';
import { setUpShareButtons } from './share-playlist';

vi.mock('../../shell/clipboard');

test("a song's link is called after the song and its artist, not the channel", async () => {
  createState();
  document.body.innerHTML = '<button id="btn-share-track"></button>';
  setUpShareButtons();
  state.currentTrack = {
    id: 'aaaaaaaaaaA',
    title: 'Tide',
    artist: 'Nova - Topic',
    platform: 'youtube',
    url: '',
    thumbnail: '',
    duration: 60,
  };
  document.getElementById('btn-share-track')?.click();
  await expect.poll(() => copyText).toHaveBeenCalled();
  const link = vi.mocked(copyText).mock.calls[0]?.[0];
  expect((await PlovikShare.decode(PlovikShare.payloadFrom(link))).name).toBe('Tide · Nova');
});
