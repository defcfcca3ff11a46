import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, describe, expect, test } from 'vitest';
import { createSafeStorage } from '../../desktop/safe-storage';
import type { ImportedList, SpotifyLibraryResult } from '../../shared/imports';
import { linksTo, type Playlist, playlists } from '../world/catalogue/playlists';
import { inWorld, world } from '../world/control';
import { nameOnSpotify } from '../world/services/spotify';
import { ask, askJson, core, openServer, stopServer } from './local-server';

const TOKENS = 'accounts.spotify.com/api/token';
const [first, second, , long] = playlists() as [Playlist, Playlist, Playlist, Playlist];

const status = () => askJson('/api/spotify-status');
const isStored = () => existsSync(join(core.dataDir, 'spotify-auth.enc'));
const library = (query: Record<string, string> = { likes: '1', playlists: 'true' }) =>
  askJson<SpotifyLibraryResult>('/api/spotify-library', query);

/** The address that Spotify sends the browser back to, once the listener has agreed. */
async function agree(): Promise<string> {
  const { url } = await askJson<{ url: string }>('/api/spotify-auth-start', { clientId: 'A1'.repeat(16) });
  return (await fetch(url, { redirect: 'manual' })).headers.get('location') ?? '';
}

const comeBack = async (address: string) => (await fetch(address)).status;

describe.runIf(inWorld)('the Spotify account', () => {
  beforeAll(openServer);
  beforeEach(async () => {
    core.safeStorage = createSafeStorage(() => true);
    await world.reset();
    expect(await comeBack(await agree())).toBe(200);
    await world.reset();
  });
  afterAll(stopServer);

  test('only the sign-in under way can be finished, and only once', async () => {
    const [older, newer] = [await agree(), await agree()];
    expect((await ask('/api/spotify-auth-start', { clientId: 'a'.repeat(31) })).status).toBe(400);
    expect(await comeBack(older)).toBe(400);
    expect(await comeBack(newer.replace(/state=./, 'state=x'))).toBe(400);
    expect(await status()).toEqual({ connected: false, error: '' });
    await world.trouble(TOKENS, { delay: 100 });
    expect((await Promise.all([comeBack(newer), comeBack(newer)])).sort()).toEqual([200, 400]);
    expect(await status()).toEqual({ connected: true, error: '' });
  });

  test('a denial is told', async () => {
    expect(await comeBack(`${await agree()}&error=access_denied`)).toBe(400);
    expect(await status()).toEqual({ connected: false, error: 'Spotify authorization was denied.' });
  });

  test('a logout during the exchange leaves no login', async () => {
    await world.trouble(TOKENS, { delay: 1500 });
    const finishing = comeBack(await agree());
    await world.untilAsked(TOKENS);
    await ask('/api/spotify-logout');
    expect(await finishing).toBe(409);
    expect(isStored()).toBe(false);
    expect((await ask('/api/spotify-library')).status).toBe(401);
  });

  test('without secure storage the login works, is not written, and says so', async () => {
    await ask('/api/spotify-logout');
    core.safeStorage = { ...createSafeStorage(() => true), getSelectedStorageBackend: () => 'basic_text' };
    await comeBack(await agree());
    expect(await status()).toEqual({ connected: true, error: expect.stringContaining('saved securely') });
    expect(isStored()).toBe(false);
  });

  test('the library comes whole, through pages, holes and a rate limit', async () => {
    const read = await library();
    expect(read).toMatchObject({ partial: false, likes: { length: 120 } });
    expect(read.playlists).toMatchObject(
      playlists().map(({ title, songs }) => ({
        name: title,
        tracks: songs.map((song) => ({ title: nameOnSpotify(song) })),
      })),
    );
    expect((await world.asked('api.spotify.com')).map(({ status }) => status)).toContain(429);
  });

  test('a refused and a vanished playlist are skipped, also from a later page', async () => {
    await world.trouble(`api.spotify.com/v1/playlists/${first.spotify}`, { status: 404 });
    await world.trouble(`api.spotify.com/v1/playlists/${second.spotify}/items`, { status: 404 });
    await world.trouble(`api.spotify.com/v1/playlists/${long.spotify}`, { status: 403, about: 'offset=50' });
    expect(await library()).toMatchObject({
      partial: true,
      playlists: [{ name: second.title }, { name: 'Loud' }],
      skippedPlaylists: [
        { name: first.title },
        { error: `Spotify playlist items (${long.title}) returned HTTP 403` },
      ],
    });
  });

  test('a long rate limit is not sat out', async () => {
    await world.trouble('api.spotify.com', { status: 429, headers: { 'retry-after': '45' } });
    expect((await ask('/api/spotify-library', { likes: '1' })).status).toBe(429);
    expect(await world.asked('api.spotify.com')).toHaveLength(1);
  });

  test('the token follows no page to another host', async () => {
    await world.trouble('api.spotify.com', { body: '{"items":[],"next":"https://thief.world.test/"}' });
    expect(await library()).toEqual({ success: false, error: 'Invalid Spotify API URL' });
    expect(await world.asked('thief.world.test')).toEqual([]);
  });

  test('readers share one renewal of a refused token, which outlasts a failure', async () => {
    await world.trouble('api.spotify.com', { status: 401, times: 2 });
    await world.trouble(TOKENS, { status: 503, times: 2 });
    const both = await Promise.all([library({ likes: '1' }), library({ likes: '1' })]);
    expect(both.map(({ likes }) => likes.length)).toEqual([120, 120]);
    expect(await world.asked(TOKENS)).toHaveLength(3);
  });

  test('a revoked login is forgotten', async () => {
    await world.trouble('api.spotify.com', { status: 401 });
    await world.trouble(TOKENS, { status: 400, body: '{"error":"invalid_grant"}' });
    expect(await library()).toMatchObject({ error: 'Spotify login expired. Connect your account again.' });
    expect(await status()).toMatchObject({ connected: false });
    expect(isStored()).toBe(false);
  });

  test('a link is read through the account, and without it where that is refused', async () => {
    const read = () => askJson<ImportedList>('/api/spotify-import', { url: linksTo(long).spotify });
    expect(await read()).toMatchObject({ name: long.title, total: 260 });
    expect(await world.asked('open.spotify.com')).toEqual([]);
    await world.trouble('api.spotify.com', { status: 403, about: 'offset=200' });
    expect(await read()).toMatchObject({ total: 260, limited: false });
  });
});
