// @vitest-environment happy-dom

import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { on } from '../../shell/events';
import { accountCall, accountToken, relayCode, signedInAccount } from './client';
import { takeUntoldLoss } from './loss';
import { refreshRights } from './refresh';
import { rights } from './rights';
import { beforeSignIn, signIn, signOut, signOutProfile } from './sign-in';

const SERVER = 'https://selvo.example';
const free = { tier: 'FREE', features: {}, limits: { musicPlaylists: 3 } };
const server = vi.fn<(address: string, request: RequestInit) => Promise<Response>>();
const check = vi.fn<() => boolean>();
const heard: string[] = [];
let tokens = 0;

beforeSignIn(check);
for (const name of ['selvo:rights', 'selvo:signed-out', 'selvo:playlists-unlimited'] as const) {
  on(name, () => heard.push(name));
}

const answerWith = (body: unknown, status = 200) =>
  server.mockResolvedValueOnce(Response.json(body, { status }));
const changeStored = (change: object) => {
  const stored = JSON.parse(localStorage.getItem('plovik_sync_account') ?? '');
  localStorage.setItem('plovik_sync_account', JSON.stringify({ ...stored, ...change }));
};

function signInAs(user: string): Promise<boolean> {
  answerWith({ token: `token-${++tokens}`, user, rights: free });
  return signIn(user, 'password');
}

async function eventsSince(): Promise<string[]> {
  await vi.runAllTimersAsync();
  return heard.splice(0);
}

beforeEach(async () => {
  vi.useFakeTimers();
  vi.stubGlobal('fetch', server);
  globalThis.SELVO_DEV_SERVER = SERVER;
  const keychain = async (action: string, text: string) => {
    if (action === 'seal') return `keychain:${btoa(text)}`;
    return /^keychain:\S+$/.test(text) ? atob(text.slice(9)) : null;
  };
  Object.assign(window, { hostAPI: { keychain, logError() {} } });
  localStorage.clear();
  server.mockReset().mockImplementation(async () => Response.json({}));
  check.mockReturnValue(true);
  await signInAs('ana');
  await eventsSince();
  server.mockClear();
});
afterEach(() => vi.useRealTimers());

test.each([
  ['no network', () => Promise.reject(new TypeError()), { offline: true }],
  [
    'a refusal in words',
    async () => Response.json({ error: 'Too big' }, { status: 413 }),
    { message: 'Too big' },
  ],
  [
    "a proxy's page",
    async () => new Response('<h1>Bad gateway', { status: 502 }),
    { message: 'The SELVO server answered with an error (502). Try again later.', offline: false },
  ],
])('%s fails the call and keeps the sign-in', async (_, answer, failure) => {
  server.mockImplementationOnce(answer);
  await expect(accountCall('/api/account/sync')).rejects.toMatchObject(failure);
  expect(signedInAccount()?.user).toBe('ana');
});

test.each([
  ['that arrives slowly is waited for', 15, { rev: 1 }],
  ['that stops coming is given up', 25, { offline: true }],
])('an answer %s', async (_, seconds, outcome) => {
  server.mockImplementationOnce(async (_, { signal }) => {
    const pieces = ['{', '"rev"', ':1', '}'].map((text) => new TextEncoder().encode(text));
    const body = new ReadableStream({
      start: (stream) => signal?.addEventListener('abort', () => stream.error(signal.reason)),
      async pull(stream) {
        await new Promise((resolve) => setTimeout(resolve, seconds * 1000));
        if (pieces[0]) stream.enqueue(pieces.shift());
        else if (!signal?.aborted) stream.close();
      },
    });
    return { ok: true, status: 200, body } as Response;
  });
  const answer = accountCall('/api/account/sync').catch((error) => error);
  await vi.advanceTimersByTimeAsync(100_000);
  expect(await answer).toMatchObject(outcome);
});

test('an answer without end is broken off', async () => {
  const cancel = vi.fn();
  const piece = new Uint8Array(10_000_000).fill(32);
  const body = new ReadableStream({ pull: (stream) => stream.enqueue(piece), cancel });
  server.mockResolvedValueOnce(new Response(body));
  await expect(accountCall('/api/account/sync')).rejects.toMatchObject({ offline: false, status: 200 });
  expect(cancel).toHaveBeenCalledOnce();
});

test('an answer for another account is refused, and rights of megabytes are not kept', async () => {
  const vip = { ...free, tier: 'VIP' };
  answerWith({ user: 'ben', rights: vip });
  await expect(accountCall('/api/account/sync')).rejects.toMatchObject({ offline: false });
  answerWith({ user: 'Ana', rights: { ...vip, features: { big: 'x'.repeat(1_000_000) } } });
  await accountCall('/api/account/sync');
  expect(rights()?.tier).toBe('FREE');
});

test('the token goes to its own server alone, and never in the clear', async () => {
  localStorage.setItem('selvo-audience-off', '1');
  await accountCall('/api/account/sync');
  expect(server).toHaveBeenCalledExactlyOnceWith(
    `${SERVER}/api/account/sync`,
    expect.objectContaining({
      redirect: 'error',
      headers: expect.objectContaining({
        Authorization: `Bearer token-${tokens}`,
        'X-Selvo-Audience-Off': '1',
      }),
    }),
  );
  expect(await accountToken('https://other.example')).toBeNull();
  await expect(accountCall('.other.example/')).rejects.toThrow();
  changeStored({ url: 'http://selvo.example' });
  await expect(accountCall('/api/account/sync')).rejects.toThrow();
  expect(server).toHaveBeenCalledOnce();
});

test.each([
  ['expired', () => answerWith({}, 401)],
  ['unreadable', () => changeStored({ token: 'run:of an earlier run' })],
  ['unreadable', () => changeStored({ token: 'keychain:of another computer!' })],
])('an %s token signs out, which is told once', async (why, spoil) => {
  spoil();
  expect(await relayCode()).toBe('');
  expect(await eventsSince()).toEqual(['selvo:signed-out', 'selvo:rights']);
  expect([takeUntoldLoss(), takeUntoldLoss()]).toMatchObject([{ why, user: 'ana' }, null]);
  await expect(accountCall('/api/account/sync')).rejects.toThrow('signed out');
});

test('a keychain that is away for a while keeps the sign-in', async () => {
  const { hostAPI } = window;
  changeStored({ token: `keychain:${btoa('of an earlier run')}` });
  const keychain = async (action: string) => (action === 'seal' ? 'run:' : null);
  Object.assign(window, { hostAPI: { ...hostAPI, keychain } });
  await expect(accountCall('/api/account/sync')).rejects.toThrow('keychain is locked');
  expect(await accountToken(SERVER)).toBeNull();
  Object.assign(window, { hostAPI });
  expect(await accountToken(SERVER)).toBe('of an earlier run');
});

test.each([200, 401])("a late %i for one account does nothing to the next one's", async (status) => {
  let answer = (_: Response) => {};
  server.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)));
  const late = accountCall('/api/account/sync');
  await eventsSince();
  signOut();
  await eventsSince();
  await signInAs('ben');
  answer(Response.json({ rights: { ...free, tier: 'VIP' } }, { status }));
  await expect(late).rejects.toThrow();
  expect([signedInAccount()?.user, rights()?.tier]).toEqual(['ben', 'FREE']);
});

test.each([
  ['the same', free, []],
  ['without limits', { tier: 'VIP', features: {} }, []],
  ['wider', { ...free, limits: { musicPlaylists: 4 } }, ['selvo:rights']],
  ['unlimited', { ...free, limits: { musicPlaylists: null } }, ['selvo:rights', 'selvo:playlists-unlimited']],
])('rights that are %s', async (_, received, events) => {
  vi.advanceTimersByTime(1000);
  answerWith({ rights: received });
  await Promise.all([refreshRights(), refreshRights()]);
  expect(server).toHaveBeenCalledOnce();
  expect(await eventsSince()).toEqual(events);
});

test('a sign-in that is given up keeps nothing, and its token is ended', async () => {
  localStorage.clear();
  check.mockReturnValue(false);
  expect(await signInAs('ben')).toBe(false);
  expect(await eventsSince()).toEqual([]);
  expect(signedInAccount()).toBeNull();
  expect(server.mock.lastCall?.[0]).toBe(`${SERVER}/api/account/logout`);
});

test('a sign-in that the keychain refuses says so, and its token is ended', async () => {
  localStorage.clear();
  Object.assign(window, { hostAPI: { ...window.hostAPI, keychain: async () => null } });
  await expect(signInAs('ben')).rejects.toThrow('keychain is locked');
  expect(server.mock.lastCall?.[1].headers).toMatchObject({ Authorization: `Bearer token-${tokens}` });
  expect(signedInAccount()).toBeNull();
});

test("another profile's sign-in ends without touching this one's", async () => {
  const theirs = JSON.stringify({ user: 'ben', url: SERVER, token: `keychain:${btoa('theirs')}` });
  await signOutProfile({ getItem: () => theirs, removeItem() {} });
  expect(server.mock.lastCall?.[1].headers).toMatchObject({ Authorization: 'Bearer theirs' });
  expect(signedInAccount()?.user).toBe('ana');
});
