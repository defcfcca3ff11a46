/** The ways into a first start. What the first-run page showed last is what the music page wears. */

import type { Page } from 'playwright-core';
import { afterEach, describe, expect, test } from 'vitest';
import { linksTo, privatePlaylist } from '../world/catalogue/playlists';
import { inWorld } from '../world/control';
import { launchWithServer } from './accounts';
import { Application, goToStep, type LaunchOptions } from './application';
import { endOf } from './imports';

interface Start extends LaunchOptions {
  machine?: 'weak' | 'strong';
  server?: boolean;
}

interface Way extends Start {
  /** What is pressed on the chooser, and then on the steps of the first run. */
  look?: string;
  second?: (page: Page) => Promise<void>;
  third?: string;
  link?: string;
  isSkipped?: boolean;
  /** What the music page finds stored of the third step's switches. */
  stored?: Record<string, string>;
}

const SWITCHES = ['plovik_show_local', 'plovik_no_hand_cursor', 'plovik_perf_mode'];

describe.runIf(inWorld)('a first start', () => {
  let app: Application;
  let page: Page;

  async function launch({ machine = 'weak', server, ...others }: Start): Promise<void> {
    const options = { ...others, performanceMode: machine === 'weak' };
    app = await (server ? launchWithServer(options) : Application.launch(options));
    page = app.page;
    await page.waitForURL(/(chooser|index)\.html/);
  }
  afterEach(() => app?.close());

  const worn = () =>
    page.evaluate(() => {
      const { style } = document.documentElement;
      const colours = ['background', 'surface-container', 'primary', 'on-surface'].map((name) =>
        style.getPropertyValue(`--md-sys-color-${name}-solid`),
      );
      return [document.body.matches('.theme-light') ? 'light' : 'dark', ...colours].join(' ');
    });
  const isLighter = () => page.evaluate(() => document.body.matches('.perf'));
  const musicPage = async () => {
    await page.waitForURL(/index\.html/);
    await page.waitForFunction(() => 'PlovikCore' in window);
  };

  test.each<[string, Way]>([
    ['a grey look from the chooser and nothing else', { look: 'sobre' }],
    [
      'a ready-made look and a switch, on a strong computer',
      {
        machine: 'strong',
        look: 'rouge',
        second: (page) => page.locator('[data-preset="light-purple-vibrant"]').click(),
        third: 'plovik_perf_mode',
        stored: { plovik_perf_mode: '1' },
      },
    ],
    [
      'a grey look that is given a colour',
      { look: 'blanc', second: (page) => page.locator('#wiz-hue').fill('120'), isSkipped: true },
    ],
    [
      'a light look and no more patience, with accounts',
      { server: true, second: (page) => page.locator('[data-preset="light"]').click(), isSkipped: true },
    ],
    [
      'a paler look and a link that nobody may read, with accounts, on a strong computer',
      {
        machine: 'strong',
        server: true,
        look: 'blanc',
        second: (page) => page.locator('#wiz-saturation').fill('40'),
        link: linksTo(privatePlaylist()).spotify,
      },
    ],
  ])('with %s', async (_, way) => {
    await launch(way);
    if (way.look) await page.locator(`#looks [data-preset="${way.look}"]`).click();
    const chosen = await worn();
    await page.locator('#universe-music').click();
    await page.waitForURL(/welcome\.html/);
    expect(await worn()).toBe(chosen);

    await goToStep(page, 2);
    await way.second?.(page);
    // Colours of one's own need an account that may have them.
    expect(await page.locator('#wiz-hue').count()).toBe(way.server ? 0 : 1);
    await goToStep(page, 3);
    const isLight = way.machine !== 'strong' || way.third === 'plovik_perf_mode';
    if (way.third) await page.locator(`[data-key="${way.third}"]`).click();
    expect(await page.locator('[data-key="plovik_perf_mode"]').getAttribute('aria-checked')).toBe(
      String(isLight),
    );
    const last = await worn();
    expect(last === chosen).toBe(!way.second);
    if (way.isSkipped) {
      await page.locator('#btn-skip').click();
    } else {
      await goToStep(page, 4);
      await goToStep(page, 5);
      if (way.link) await page.locator('#wiz-spotify-url').fill(way.link);
      await page.locator('#btn-finish').click();
    }

    await musicPage();
    expect([await worn(), await isLighter()]).toEqual([last, isLight]);
    const stored = await page.evaluate(
      (keys) => keys.flatMap((key) => (localStorage.getItem(key) ? [[key, localStorage.getItem(key)]] : [])),
      SWITCHES,
    );
    expect(Object.fromEntries(stored)).toEqual(way.stored ?? {});
    if (way.link) expect(await endOf(page.locator('#spotify-import-modal'))).toContain('playlist');
  });

  test('wears each look of the chooser on every page', async () => {
    await launch({});
    const looks = await page
      .locator('#looks [data-preset]')
      .evaluateAll((all: HTMLElement[]) => all.map(({ dataset }) => dataset.preset));
    expect(looks).toHaveLength(12);
    const chooser = page.url();
    const seen: string[] = [];
    for (const look of looks) {
      await page.locator(`#looks [data-preset="${look}"]`).dispatchEvent('click');
      const colours = [await worn()];
      for (const next of ['welcome', 'index']) {
        await page.goto(chooser.replace('chooser', next));
        if (next === 'index') await musicPage();
        colours.push(await worn());
      }
      expect(new Set(colours), look).toHaveLength(1);
      seen.push(colours[0] ?? '');
      await page.goto(`${chooser}?choose`);
    }
    expect(new Set(seen)).toHaveLength(looks.length);
  });

  test.each<[string, Start]>([
    ['a shared playlist', { args: ['plovik://playlist?p=abc'] }],
    ['the films', { server: true }],
  ])('by %s keeps the music page; the first run waits for the next start', async (way, start) => {
    await launch(start);
    if (way === 'the films') await page.locator('#universe-film').click();
    await musicPage();
    await page.evaluate(() => Object.assign(window, { isSamePage: true }));
    await page.evaluate(() => window.hostAPI?.selvoOpen('music'));
    // The host answers in order: by then it has led elsewhere, if it did.
    await page.evaluate(() => window.hostAPI?.getServerPort());
    expect(await page.evaluate(() => 'isSamePage' in window)).toBe(true);

    await page.evaluate(() => window.hostAPI?.selvoOpen('home'));
    await page.waitForURL(/chooser\.html/);
    await page.locator('#universe-music').click();
    await musicPage();

    await app.quit();
    app = await Application.launch({ home: app.home });
    page = app.page;
    await page.locator('#universe-music').click();
    await page.waitForURL(/welcome\.html/);
  });
});
