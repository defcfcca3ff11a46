/** The import dialogs, opened as a person opens them. */

import type { Locator, Page } from 'playwright-core';
import type { Playlist } from '../../page/shell/records';
import { storedList } from './lists';

export const storedPlaylists = (page: Page) => storedList<Playlist>(page, 'varnoli_playlists');

/** From the service's row in Settings, after closing whatever is open. */
export async function openImport(page: Page, service: string, tab?: string): Promise<Locator> {
  const dialog = page.locator('.modal-backdrop:not(.hidden)');
  if (await dialog.count()) await page.keyboard.press('Escape');
  await dialog.waitFor({ state: 'detached' });
  if (await page.evaluate(() => window.PlovikCore?.state.currentView !== 'settings')) {
    await page.locator('#nav-settings').click();
    await page.locator('.settings-nav-btn[data-cat="integrations"]').click();
  }
  const row = page.locator('.setting-item', { has: page.getByText(service, { exact: true }) });
  await row.getByRole('button', { name: 'Import', exact: true }).click();
  if (tab) await dialog.getByRole('tab', { name: tab }).click();
  return dialog;
}

export async function pasteLink(dialog: Locator, link: string): Promise<void> {
  const field = dialog.locator('[data-mode="link"] input');
  await field.fill(link);
  await field.press('Enter');
}

/** What the dialog says once its import has ended. */
export async function endOf(dialog: Locator): Promise<string> {
  await dialog.locator('[data-action]:enabled').waitFor({ timeout: 120_000 });
  return dialog.locator('.import-status:visible, .import-error-title').innerText();
}
