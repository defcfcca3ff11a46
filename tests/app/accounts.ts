/** The application with the maker's server, and what the maker can do to an account. */

import { randomBytes } from 'node:crypto';
import type { Page } from 'playwright-core';
import { MAKER_URL, PASSWORD, type Vip } from '../world/services/maker/known';
import { Application, type LaunchOptions, reloadMusic } from './application';

export async function launchWithServer(options: LaunchOptions = {}): Promise<Application> {
  const app = await Application.launch({ ...options, env: { SELVO_SERVER: MAKER_URL, ...options.env } });
  await declineInvitation(app);
  return app;
}

/** The community's invitation would open over whatever a test is doing, eight seconds after the start. */
export async function declineInvitation({ page }: Application): Promise<void> {
  await page.addInitScript(() => {
    addEventListener('plovik:ready', () => {
      const key = 'selvo_discord_invite';
      if (!localStorage.getItem(key)?.includes('state')) localStorage.setItem(key, '{"state":"never"}');
    });
  });
}

/** A free account that no other test knows. Gives its name; the password is `PASSWORD`. */
export async function newAccount(): Promise<string> {
  const user = `ami${randomBytes(4).toString('hex')}`;
  const { token } = await tellMaker('/api/account/register', { user, password: PASSWORD });
  await fetch(`${MAKER_URL}/api/account/logout`, {
    method: 'POST',
    headers: { authorization: `Bearer ${token}` },
  });
  return user;
}

/** Leaves the page signed in, as from an earlier day: it loads again, and no question is asked. On any of our pages. */
export async function startSignedIn(page: Page, user: string): Promise<void> {
  const device = { id: randomBytes(8).toString('hex'), name: 'Linux PC' };
  const { token, rights, vip } = await tellMaker('/api/account/login', { user, password: PASSWORD, device });
  const account = { user, url: MAKER_URL, token, rights: { ...rights, vip } };
  await page.evaluate(
    async ([account, id]) => {
      const token = await window.hostAPI?.keychain('seal', account.token);
      localStorage.setItem('plovik_sync_device', id);
      localStorage.setItem('plovik_sync_account', JSON.stringify({ ...account, token }));
    },
    [account, device.id] as const,
  );
  if (page.url().includes('index.html')) await reloadMusic(page);
  else await page.reload();
}

/** As a person does, in Settings. What follows (a question, a refusal) is the caller's to await. */
export async function submitSignIn(page: Page, user: string, password = PASSWORD): Promise<void> {
  await openCategory(page, 'sync');
  await page.locator('#account-user').fill(user);
  await page.locator('#account-password').fill(password);
  await page.keyboard.press('Enter');
}

export async function signIn(page: Page, user: string): Promise<void> {
  await submitSignIn(page, user);
  await page.locator('#btn-account-sign-out').waitFor();
}

export async function signOut(page: Page): Promise<void> {
  await openCategory(page, 'sync');
  // Without the pointer: the rows are drawn anew whenever the account has news.
  await page.locator('#btn-account-sign-out').dispatchEvent('click');
  await page.locator('#account-user').waitFor();
}

export async function openCategory(page: Page, category: string): Promise<void> {
  if (await page.locator(`.settings-section[data-cat="${category}"]`).isVisible()) return;
  await page.locator('#nav-settings').click();
  await page.locator(`.settings-nav-btn[data-cat="${category}"]`).click();
}

/** For life, unless told otherwise; null takes it away. The application learns it with its next request. */
export async function grantVip(user: string, vip: Vip | null = { state: 'permanent' }): Promise<void> {
  await tellMaker('/maker/vip', { user, vip });
}

export async function endTokens(user: string): Promise<void> {
  await tellMaker('/maker/end-tokens', { user });
}

async function tellMaker(path: string, body: object) {
  const headers = { 'content-type': 'application/json' };
  const answer = await fetch(MAKER_URL + path, { method: 'POST', headers, body: JSON.stringify(body) });
  if (!answer.ok) throw new Error(`${path}: ${answer.status} ${await answer.text()}`);
  return (await answer.json()) as { token: string; rights: object; vip: Vip | null };
}
