import { mkdtempSync, readdirSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import { inWorld, world } from '../world/control';
import { oldProgram } from '../world/yt-dlp';
import { Application } from './application';

/** Where the releases' files lie. */
const FILES = 'release-assets.githubusercontent.com';

/** This machine's programs without ffmpeg, and with a yt-dlp as old as distributions have it. */
function programsOfFreshMachine(): string {
  const folder = mkdtempSync(join(process.env.TMPDIR ?? '', 'programs-'));
  for (const name of readdirSync('/usr/bin')) {
    if (!/^(?:yt-dlp|ffmpeg)/.test(name)) symlinkSync(join('/usr/bin', name), join(folder, name));
  }
  writeFileSync(join(folder, 'yt-dlp'), oldProgram, { mode: 0o755 });
  return folder;
}

describe.runIf(inWorld)('a fresh machine', () => {
  let app: Application;
  let page: Page;

  beforeAll(async () => {
    await world.reset();
    const env = { PATH: programsOfFreshMachine(), PLOVIK_YTDLP: '', PLOVIK_FFMPEG: '' };
    app = await Application.launch({ env });
    page = await app.openMusic();
  });
  afterAll(() => app?.close());

  test('is offered the missing tools, sees them arrive, and then plays a song', async () => {
    const dialog = page.locator('#tools-modal');
    await dialog.getByText('SELVO needs yt-dlp and ffmpeg').waitFor();

    await world.trouble(FILES, { status: 500 });
    await dialog.getByRole('button', { name: 'Download' }).click();
    await dialog.getByText('Failed').waitFor();
    expect(await dialog.locator('#tools-error').innerText()).not.toBe('');

    await world.reset();
    await world.trouble(FILES, { over: 2500 });
    await dialog.getByRole('button', { name: 'Retry' }).click();
    await dialog.getByText(/^[1-9]\d?%$/).waitFor();
    await expect.poll(() => dialog.getByText('Ready').count()).toBe(2);
    await dialog.getByText('Close', { exact: true }).click();

    await page.locator('#search-input').fill('Low Water');
    await page.locator('#search-input').press('Enter');
    await page.locator('#search-tracks-list .track-title').first().click();
    await page.waitForFunction(() => Number(window.PlovikCore?.audio.currentTime) > 0.2);
  });
});
