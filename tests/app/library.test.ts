import type { Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, describe, expect, test } from 'vitest';
import type { Track } from '../../shared/track';
import { inWorld, world } from '../world/control';
import { Application } from './application';
import { openSongs, showAsFavorites } from './songs';

/** The rows in sight and their reserve, in a window of this size. */
const MOST_ROWS = 60;

describe.runIf(inWorld)('the library', () => {
  let app: Application;
  let page: Page;

  beforeAll(async () => {
    app = await Application.launch();
    page = await app.openMusic();
  });
  afterAll(() => app?.close());
  beforeEach(() => world.reset());

  const found = () => page.locator('#search-tracks-list .track-row');
  const favorites = () => page.locator('#favorites-tracks-list .track-row');
  const search = async (text: string) => {
    await page.locator('#search-input').fill(text);
    await page.locator('#search-input').press('Enter');
  };

  test('a found song with a heart stands among the favourites until the heart is taken back', async () => {
    await search('Maren Oriel');
    const song = found().first();
    const title = await song.locator('.track-title').innerText();
    await song.hover();
    await song.locator('.btn-row-fav').click();

    await page.locator('#nav-favorites').click();
    await favorites().filter({ hasText: title }).waitFor();
    expect(await page.locator('#favorites-subtitle').innerText()).toBe('1 track saved');
    expect(await page.locator('#favorites-count').innerText()).toBe('1');

    await favorites().locator('.btn-row-fav').click();
    await page.getByText('No favourites yet.').waitFor();
    await page.locator('#nav-discover').click();
    expect(await song.locator('.btn-row-fav').getAttribute('aria-pressed')).toBe('false');
  });

  test('of two searches only the later one shows, whichever is answered first', async () => {
    await world.trouble('www.youtube.com/results', { delay: 1500, about: 'kite' });
    const late = page.waitForResponse(/\/api\/search\?q=kite/);
    await search('Kite Republic');
    await search('Tomasz Wren');
    await found().first().waitFor();
    await (await late).finished();
    expect(await found().first().innerText()).toContain('Tomasz Wren');
  });

  test('a search says which service keeps it waiting', async () => {
    await world.trouble('www.youtube.com/results', { silent: true });
    await search('Ottilie Marsh');
    await page.getByText('Waiting for YouTube…').waitFor();
    await world.reset();
    await search('Lucia Ferrant');
    await found().first().waitFor();
    expect(await page.getByText('Waiting for YouTube…').count()).toBe(0);
  });

  test('a search without a network says so, and works again with it', async () => {
    await world.network(false);
    await page.waitForFunction(() => !navigator.onLine);
    await search('Low Water');
    await page.getByRole('paragraph').getByText('Offline: connect to the internet').waitFor();
    await world.network(true);
    await page.waitForFunction(() => navigator.onLine);
    await search('Low Water');
    await found().first().waitFor();
  });

  test('covers that failed without a network come with it', async () => {
    await world.network(false);
    await page.waitForFunction(() => !navigator.onLine);
    await showAsFavorites(page, openSongs().slice(0, 4));
    await expect.poll(() => favorites().locator('.track-row-thumb.art-none').count()).toBe(4);
    await world.network(true);
    const loaded = () =>
      favorites()
        .locator('img.track-row-thumb')
        .evaluateAll((covers: HTMLImageElement[]) => covers.filter((cover) => cover.naturalWidth > 0).length);
    await expect.poll(loaded).toBe(4);
  });

  test('ten thousand favourites are a list like any other', async () => {
    const songs = Array.from({ length: 10_000 }, (_, index): Track => {
      const id = `song${String(index).padStart(7, '0')}`;
      const url = `https://www.youtube.com/watch?v=${id}`;
      const names = { title: `Song ${index + 1}`, artist: `Band ${index % 90}` };
      return { id, url, ...names, duration: 100, thumbnail: '', platform: 'youtube', addedAt: 1e12 - index };
    });
    await page.evaluate((list) => {
      localStorage.setItem('varnoli_favorites', JSON.stringify(list));
      window.PlovikCore?.reloadFromStorage(['varnoli_favorites']);
    }, songs);
    await page.locator('#nav-favorites').click();
    await favorites().getByText('Song 1', { exact: true }).waitFor();

    const content = page.locator('#main-content');
    for (const [part, title] of [
      [0.5, /^Song 5000$/],
      [1, /^Song 10000$/],
    ] as const) {
      await content.evaluate((box, share) => box.scrollTo(0, box.scrollHeight * share), part);
      await favorites().getByText(title).waitFor();
      expect(await favorites().count()).toBeLessThanOrEqual(MOST_ROWS);
    }
    await favorites().last().locator('.btn-row-fav').click();
    await expect.poll(() => page.locator('#favorites-count').innerText()).toBe('9999');

    await page.locator('#favorites-sort-trigger').press('Enter');
    await page.keyboard.press('Home');
    for (const key of ['ArrowUp', 'ArrowUp', 'ArrowUp', 'ArrowUp', 'Enter']) await page.keyboard.press(key);
    expect(await page.locator('#favorites-sort-trigger').innerText()).toBe('Title (Z-A)');
    expect(await favorites().first().innerText()).toContain('Song 9999');
    await page.locator('#favorites-sort-trigger').click();
    await page.getByRole('option', { name: 'Manual order' }).click();

    await page.locator('#favorites-search-input').fill('song 777');
    expect(await page.locator('#favorites-subtitle').innerText()).toBe('11 of 9999 tracks');
    await page.locator('#favorites-search-input').fill('nobody');
    await page.locator('#view-favorites').getByText('No matching tracks').waitFor();
    await page.locator('#favorites-search-input').fill('song 777');
    // What plays is the whole list, from that song.
    await favorites().getByText('Song 7771', { exact: true }).click();
    const queue = await page.evaluate(() => {
      const { state } = window.PlovikCore ?? {};
      return [state?.queue.length, state?.queueIndex];
    });
    expect(queue).toEqual([9999, 7770]);
  });

  test('a favourite of unknown length shows it once it plays', async () => {
    const [song] = openSongs() as [Track];
    await showAsFavorites(page, [{ ...song, duration: 0 }]);
    await page.locator('#favorites-search-input').fill('');
    const length = page.locator('#view-favorites .track-length');
    expect(await length.innerText()).toBe('');
    await page.locator('#view-favorites .track-title').click();
    await expect.poll(() => length.innerText()).toMatch(/^\d+:\d\d$/);
  });
});
