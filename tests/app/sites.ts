/** Reaches the pages of the film and anime sites, each of which has a browser of its own. */

import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { chromium, type Page } from 'playwright-core';
import { expect, vi } from 'vitest';
import type { Application } from './application';

type SiteName = 'film' | 'anime';

export function partitionFolder(app: Application, site: SiteName, profile = 'default'): string {
  return join(app.home, 'config', 'SELVO', 'Partitions', `${site}-${profile}`);
}

/** Waits until the site's browser has a page of the site. Watching changes nothing of how it behaves. */
export async function sitePage(app: Application, site: SiteName, profile = 'default'): Promise<Page> {
  const file = join(partitionFolder(app, site, profile), 'DevToolsActivePort');
  const address = await vi.waitFor(
    async () => {
      const found = `http://127.0.0.1:${Number.parseInt(readFileSync(file, 'utf8'), 10)}`;
      const pages: { url: string }[] = await (await fetch(`${found}/json/list`)).json();
      expect(pages.some(({ url }) => url.startsWith('https:'))).toBe(true);
      return found;
    },
    { timeout: 30_000 },
  );
  const browser = await chromium.connectOverCDP(address, { noDefaults: true });
  const [page] = browser.contexts().flatMap((context) => context.pages());
  if (!page) throw new Error(`The ${site} site has no page.`);
  return page;
}

/** The files, whole or begun, that a site's browser has saved. Without a desktop it saves them in the home itself. */
export function downloaded(app: Application): string[] {
  return readdirSync(app.home, { withFileTypes: true }).flatMap((entry) => {
    if (entry.name === 'Downloads') return readdirSync(join(app.home, entry.name));
    return entry.isFile() && !entry.name.startsWith('.selvo') ? [entry.name] : [];
  });
}

/** Where a site lies on the screen; null while it is hidden. */
export async function placeOf(
  page: Page,
): Promise<Partial<Record<'left' | 'top' | 'width' | 'height', number>> | null> {
  const session = await page.context().newCDPSession(page);
  const { bounds } = await session.send('Browser.getWindowForTarget').finally(() => session.detach());
  return bounds.windowState === 'minimized' ? null : bounds;
}
