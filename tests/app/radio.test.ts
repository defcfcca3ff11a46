import type { Page } from 'playwright-core';
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import type { Track } from '../../shared/track';
import { catalogue, songCalled } from '../world/catalogue';
import { inWorld } from '../world/control';
import { Application } from './application';
import { Ear } from './ear';

const uploads = [...catalogue().videos, ...catalogue().tracks];
const recordingOf = ({ id }: Track) => uploads.find((upload) => upload.id === id)?.pitch;

describe.runIf(inWorld)('a queue that runs out', () => {
  let app: Application;
  let page: Page;
  let ear: Ear;

  beforeAll(async () => {
    app = await Application.launch();
    ear = await Ear.of(app);
    page = await app.openMusic();
  });
  afterAll(() => app?.close());

  const queue = () => page.evaluate(() => window.PlovikCore?.state.queue ?? []);
  const hear = (pitch: number | undefined) => expect.poll(() => ear.pitch()).toBe(pitch);
  const untilQueued = (count: number) => expect.poll(async () => (await queue()).length).toBe(count);

  test('a playlist of one song is followed by similar ones, and never by the same again', async () => {
    // As a search finds it: the radio knows the song under another name and id.
    const song = songCalled('Second Skin');
    const { id = '', title } =
      uploads.find((upload) => upload.song === song && upload.kind === 'video') ?? {};
    const url = `https://www.youtube.com/watch?v=${id}`;
    const tracks = [{ id, title, artist: 'Velvet Arithmetic', duration: 211, url, platform: 'youtube' }];
    await page.evaluate((tracks) => {
      localStorage.setItem('varnoli_playlists', JSON.stringify([{ id: 'one', name: 'Only one', tracks }]));
      window.PlovikCore?.reloadFromStorage(['varnoli_playlists']);
    }, tracks);
    await page.getByText('Only one').locator('visible=true').first().click();
    await page.locator('#btn-play-playlist').click();
    await hear(song.pitch);
    await untilQueued(11);

    await page.locator('#scrubber-track').press('End');
    await hear((await queue()).map(recordingOf)[1]);

    for (let at = 1; at < 6; at++) await page.locator('#btn-next').click();
    await untilQueued(21);
    const recordings = (await queue()).map(recordingOf);
    expect(new Set(recordings.filter(Boolean)).size).toBe(21);
    await hear(recordings[6]);
  });
});
