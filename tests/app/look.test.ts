import type { Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, describe, expect, test } from 'vitest';
import { inWorld } from '../world/control';
import { Application } from './application';
import { Eye } from './eye';

/** Of windows; the page is zoomed to nine tenths. */
const SIZES = [
  [380, 160],
  [360, 500],
  [540, 700],
  [700, 700],
  [900, 600],
  [1280, 800],
  [1800, 1000],
  [2560, 1440],
] as const;
const PAGE_ZOOM = 0.9;

describe.skipIf(!inWorld)('the look', () => {
  let app: Application;
  let page: Page;
  let eye: Eye;

  beforeAll(async () => {
    app = await Application.launch();
    page = await app.openMusic();
    eye = new Eye(page);
    // A computer without a graphics processor starts with less to look at.
    await page.evaluate(() => {
      const lighter = document.querySelector<HTMLElement>('#btn-perf-mode.active');
      lighter?.click();
    });
    await page.locator('#platform-ytm').click();
  });
  afterAll(() => app?.close());
  beforeEach(async () => {
    await size(1280, 800);
    const drawer = page.locator('#btn-close-right-panel');
    if (await drawer.isVisible()) await drawer.click();
  });

  const size = (width: number, height: number) =>
    page.setViewportSize({ width: Math.round(width / PAGE_ZOOM), height: Math.round(height / PAGE_ZOOM) });

  async function play(song: string): Promise<void> {
    await page.locator('#search-input').fill(song);
    await page.locator('#search-input').press('Enter');
    const title = page.locator('#search-tracks-list .track-title').getByText(song, { exact: true });
    await title.first().waitFor();
    // The last cover's colour would look like an answer.
    await page.locator('#playbar').evaluate(({ style }) => style.removeProperty('--np-c1'));
    await title.first().click();
    await page.waitForFunction((title) => {
      const bar = document.querySelector<HTMLElement>('#playbar');
      const isOn = bar?.querySelector('#playbar-title')?.textContent === title;
      return isOn && bar.style.getPropertyValue('--np-c1') !== '';
    }, song);
  }

  async function choose(mode: 'auto' | 'dark' | 'light'): Promise<void> {
    await page.locator('#nav-settings').click();
    await page.locator('.settings-nav-btn[data-cat="theme"]').click();
    await page.locator(`[data-theme-mode="${mode}"]`).click();
  }

  /** The cover's colours have come, and nothing fades any more. */
  const settled = () =>
    page.waitForFunction(() => {
      const { accent } = JSON.parse(localStorage.getItem('selvo_music_look_now') ?? '{}');
      const cover = document.querySelector<HTMLElement>('#playbar')?.style.getPropertyValue('--np-c1');
      const follows = document.querySelector('[data-theme-mode="auto"]')?.classList.contains('active');
      const fades =
        document.documentElement.classList.contains('theme-vt') ||
        document.getAnimations().some(({ effect }) => effect?.getComputedTiming().endTime !== Infinity);
      return !fades && (!follows || accent === cover);
    });

  async function expectReadable(): Promise<void> {
    await settled();
    expect(await eye.faintTexts()).toEqual([]);
  }

  async function expectReadableEverywhere(): Promise<void> {
    await expectReadable();
    await page.locator('#nav-discover').click();
    await expectReadable();
    await page.locator('#btn-toggle-queue').click();
    await expectReadable();
    await page.locator('#btn-close-right-panel').click();
  }

  test.each(['dark', 'light'] as const)('every text reads in the %s look', async (mode) => {
    await play('Low Water');
    await choose(mode);
    await expectReadableEverywhere();
  });

  test.each(['The Deep End', 'Soft Hardware', 'Exact Amount', 'Whitest', 'Blackest', 'Reddest'])(
    'every text reads in the colours of the cover of %s',
    async (song) => {
      await choose('auto');
      await play(song);
      await expectReadableEverywhere();
    },
  );

  test.each(SIZES)('a window of %i × %i has room for everything', async (width, height) => {
    await play('What the Pier Remembers');
    await size(width, height);
    await expect.poll(() => eye.misplaced()).toEqual([]);
  });
});
