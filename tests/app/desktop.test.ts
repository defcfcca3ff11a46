import { spawn } from 'node:child_process';
import { once } from 'node:events';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { Application, homeEnvironment } from './application';

let app: Application;
let page: Page;
/** What the host told the page, and the links that reached it. */
const heard: unknown[] = [];

beforeAll(async () => {
  app = await Application.launch();
  page = await app.openMusic();
  await page.exposeFunction('hear', (what: unknown) => heard.push(what));
  await page.evaluate(() => {
    const { hear } = window as unknown as { hear: (what: unknown) => void };
    window.hostAPI?.onWindowVisibility((visible) => hear(visible));
    addEventListener('plovik:deeplink', (event) => hear((event as CustomEvent).detail));
  });
});
afterAll(() => app?.close());

/** Starts another copy in the same home, as a clicked link does, and answers once it has ended. */
async function startAgain(...args: string[]): Promise<void> {
  const env = { ...process.env, ...homeEnvironment(app.home) };
  const copy = spawn(process.execPath, ['build/desktop/run.js', ...args], { env, stdio: 'ignore' });
  await once(copy, 'exit');
}

/** The window itself, whatever size Playwright makes the page believe in. */
async function windowBounds() {
  const browser = await page.context().newCDPSession(page);
  const { bounds } = await browser.send('Browser.getWindowForTarget');
  await browser.detach();
  return bounds;
}

test('hidden in the tray, the window comes back for a link, which reaches the music page', async () => {
  await page.evaluate(() => window.hostAPI?.setTrayOnClose(true));
  await page.locator('#btn-close').click();
  await expect.poll(() => heard).toEqual([false]);
  await startAgain('plovik://playlist?p=abc');
  await expect.poll(() => heard).toEqual([false, true, 'plovik://playlist?p=abc']);
});

test('the tray hides the window and shows it again', async () => {
  heard.length = 0;
  app.process.send?.({ tray: 'Show/Hide' });
  await expect.poll(() => heard).toEqual([false]);
  app.process.send?.({ tray: '' });
  await expect.poll(() => heard).toEqual([false, true]);
});

test('after the mini player the window is where it was', async () => {
  const before = await windowBounds();
  await page.locator('#btn-mini-player').click();
  await expect.poll(windowBounds).toMatchObject({ width: 380, height: 160 });
  await page.locator('#btn-mini-player').click();
  await expect.poll(windowBounds).toEqual(before);
});
