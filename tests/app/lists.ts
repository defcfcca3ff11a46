/** Songs and lists for tests of the library, put in place as a linked device would. */

import type { Page } from 'playwright-core';
import type { Track } from '../../shared/track';
import { catalogue } from '../world/catalogue';

/** Playable songs of the catalogue, as a search would bring them. */
export function songsBy(artist: string, count: number): Track[] {
  return catalogue()
    .videos.filter(({ kind, access, by }) => kind === 'song' && access === 'open' && by.name.includes(artist))
    .slice(0, count)
    .map(({ id, song, seconds }) => ({
      id,
      title: song.title,
      artist,
      duration: seconds,
      thumbnail: '',
      url: `https://www.youtube.com/watch?v=${id}`,
      platform: 'youtube',
    }));
}

export async function storeList(page: Page, key: string, list: readonly object[]): Promise<void> {
  await page.evaluate(
    ([name, text]) => {
      localStorage.setItem(name, text);
      window.PlovikCore?.reloadFromStorage([name]);
    },
    [key, JSON.stringify(list)] as const,
  );
}

export async function storedList<Entry>(page: Page, key: string): Promise<Entry[]> {
  return JSON.parse(await page.evaluate((name) => localStorage.getItem(name) ?? '[]', key));
}

/** Waits for the toast and sends it away, so that the next needn't wait. Answers its words. */
export async function readToast(page: Page, part: string): Promise<string> {
  const toast = page.locator('.plovik-toast:not(.leaving)', { hasText: part });
  // In one step: between two it might leave by itself.
  return await toast.evaluate((element: HTMLElement) => {
    const words = element.textContent;
    element.click();
    return words;
  });
}
