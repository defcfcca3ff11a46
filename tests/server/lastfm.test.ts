import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, afterEach, beforeAll, describe, expect, test } from 'vitest';
import { createSafeStorage } from '../../desktop/safe-storage';
import { readSecretFile } from '../../server/services/secret-file';
import { inWorld, world } from '../world/control';
import { listener } from '../world/services/lastfm';
import { ask, core, openServer, stopServer } from './local-server';

const API = 'ws.audioscrobbler.com';
const account = { username: listener.name, password: listener.password };
const song = { artist: 'Éa & Co', track: 'Low Water', album: 'Tides' };

async function send(action: string, body: string, method = 'POST') {
  const answer = await ask(`/api/lastfm/${action}`, {}, { method, body });
  return { status: answer.status, ...JSON.parse(String(answer.body)) };
}
const act = (action: string, fields = {}) => send(action, JSON.stringify({ profile: 'default', ...fields }));
const lastCall = async () => Object.fromEntries(new URLSearchParams((await world.asked(API)).at(-1)?.body));

describe.runIf(inWorld)('Last.fm', () => {
  const logged: unknown[] = [];
  beforeAll(async () => {
    await openServer();
    core.log = (...line) => void logged.push(line);
  });
  afterEach(() => world.reset());
  afterAll(stopServer);

  test.each([
    ['status', '', 'GET', 405, 'POST only'],
    ['other', '{}', 'POST', 404, 'not found'],
    ['status', '[]', 'POST', 400, 'bad request'],
    ['status', '{"profile":"Default"}', 'POST', 400, 'Unknown profile'],
    ['status', ' '.repeat(65_537), 'POST', 413, 'payload too large'],
    ['token', `{"profile":"default","apiKey":"${listener.apiKey}"}`, 'POST', 400, '32 letters and digits'],
    ['mobile-session', '{"profile":"default","username":"me"}', 'POST', 400, 'username and password'],
  ])('%s refuses request %#', async (action, body, method, status, error) => {
    expect(await send(action, body, method)).toMatchObject({ status, error: expect.stringContaining(error) });
  });

  test('the sign-in in the browser waits for approval, and says when it cannot be kept', async () => {
    const { authUrl } = await act('token');
    expect(await act('session')).toMatchObject({ pending: true, error: '' });
    await fetch(authUrl);
    const error = expect.stringContaining('no secure place');
    expect(await act('session')).toMatchObject({
      success: true,
      username: listener.name,
      saved: false,
      error,
    });
    expect(await act('session')).toMatchObject({ expired: true });
  });

  test("a password and the listener's own key sign in; neither is logged or stored in the clear", async () => {
    core.safeStorage = createSafeStorage(() => true);
    const own = { profile: 'work', apiKey: listener.apiKey, apiSecret: listener.apiSecret, ...account };
    expect((await act('mobile-session', { ...own, password: 'no' })).error).toContain(
      'Wrong Last.fm username',
    );
    expect(await act('mobile-session', own)).toMatchObject({ success: true, saved: true, error: '' });
    expect(await act('now-playing', { profile: 'work', ...song })).toMatchObject({ accepted: 1 });
    const { sk = '', api_key } = await lastCall();
    expect(api_key).toBe(listener.apiKey);
    const written = JSON.stringify(logged) + readFileSync(join(core.dataDir, 'lastfm-auth.enc'), 'latin1');
    for (const secret of [sk, listener.password, listener.apiSecret]) expect(written).not.toContain(secret);
  });

  test("only the device's own list of profiles forgets a login", async () => {
    const isConnected = async () => (await act('status', { profile: 'work' })).connected;
    await act('status', { profiles: ['other'] });
    expect(await isConnected()).toBe(true);
    await act('status', { profiles: ['default'] });
    expect(await isConnected()).toBe(false);
  });

  test.each([
    [-13 * 86_400, true],
    [-15 * 86_400, false],
    [120, false],
  ])('a listen that began %s s from now keeps its time: %s', async (offset, isKept) => {
    const now = Math.floor(Date.now() / 1000);
    expect(await act('scrobble', { ...song, duration: 215.6, timestamp: now + offset })).toMatchObject({
      accepted: 1,
    });
    const sent = await lastCall();
    expect(sent).toMatchObject({ 'artist[0]': song.artist, 'duration[0]': '216' });
    expect(Math.abs(Number(sent['timestamp[0]']) - now - (isKept ? offset : 0))).toBeLessThan(60);
  });

  test.each([
    [{ refused: true }, true, "Can't reach Last.fm"],
    [{ status: 502, body: '<html>' }, true, 'Last.fm sent an answer Selvo Music could not read'],
    [{ body: '{"error":29,"message":"Slow down"}' }, true, 'Slow down'],
    [{ body: '{"error":6}' }, false, 'Last.fm refused the request'],
  ] as const)('a scrobble that meets %j', async (trouble, retry, error) => {
    await world.trouble(API, trouble);
    expect(await act('scrobble', song)).toEqual({ status: 200, success: false, retry, error });
  });

  test('a refusal forgets the login that was refused, and no newer one', async () => {
    await world.trouble(API, { body: '{"error":9}', delay: 1500, about: 'track.scrobble' });
    const late = act('scrobble', song);
    await world.untilAsked(API);
    await act('mobile-session', account);
    expect((await late).code).toBeUndefined();
    expect((await act('scrobble', song)).code).toBe('reauth');
    expect((await act('scrobble', song)).code).toBe('not_connected');
  });

  test('logging out forgets the login, on disk too, and a sign-in under way', async () => {
    await act('mobile-session', account);
    await fetch((await act('token')).authUrl);
    await act('logout');
    expect(await act('session')).toMatchObject({ expired: true });
    expect(await act('status')).toMatchObject({ connected: false });
    expect(readSecretFile('lastfm-auth.enc')).toBeUndefined();
  });
});
