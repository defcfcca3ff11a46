// @vitest-environment happy-dom

import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { SpotifyLogin } from './spotify-login';

let status: { connected: boolean; error: string };
let polls: number;
let login: SpotifyLogin;

const said = () => document.querySelector('p')?.textContent;

async function logIn(): Promise<void> {
  status = { connected: false, error: '' };
  polls = 0;
  document.querySelector('button')?.click();
  await vi.advanceTimersByTimeAsync(0);
}

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('fetch', async (address: string) => {
    const isPoll = address.includes('spotify-status');
    if (isPoll) polls++;
    return { ok: true, json: async () => (isPoll ? status : { success: true, url: '', redirectUri: '' }) };
  });
  document.body.innerHTML = '<button id="btn-sp-login"></button><p id="sp-login-status"></p>';
  login = new SpotifyLogin(() => {});
});
afterEach(() => vi.useRealTimers());

test('a login that nobody finishes is waited for three minutes, and the former one is gone', async () => {
  status = { connected: true, error: '' };
  await login.check();
  await logIn();
  expect([login.isConnected, said()]).toEqual([false, 'Waiting for login in browser...']);
  await vi.advanceTimersByTimeAsync(600_000);
  expect([polls, said()]).toEqual([90, 'Login timed out']);
});

test.each([
  [{ connected: false, error: 'Denied' }, 'Denied'],
  [{ connected: true, error: 'Not saved' }, 'Connected · Not saved'],
])('the answer %j ends the waiting', async (answer, words) => {
  await logIn();
  status = answer;
  await vi.advanceTimersByTimeAsync(600_000);
  expect([polls, said(), login.isConnected]).toEqual([1, words, answer.connected]);
});
