import { chmodSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { ApiServer } from '../api-server';
import { getServerToken, setUpCore } from '../core';
import { serve } from '../handler';
import { handleStreamInfo } from './stream-lookup';
import { streamHeaders } from './stream-memory';
import { ytdlpQueue } from './ytdlp';

vi.mock('./yt-fast', () => ({ fastYouTubeStream: async () => null }));
vi.mock('./other-uploads', () => ({
  alternativeUploads: async () => [],
  soundcloudFallback: async () => null,
}));

const home = mkdtempSync(path.join(tmpdir(), 'selvo-lookup-'));
const runs = path.join(home, 'runs');
const server = new ApiServer(async (call) => {
  await serve(call, handleStreamInfo);
  return true;
});
let port: number;

/** Stands in for yt-dlp: `$id` is the song that it looks for. */
function ytDlp(script: string): void {
  const file = path.join(home, 'yt-dlp');
  writeFileSync(
    file,
    `#!/bin/sh\nfor last; do :; done\nid=\${last##*=}\necho "$id" >> '${runs}'\n${script}\n`,
  );
  chmodSync(file, 0o755);
  vi.stubEnv('PLOVIK_YTDLP', file);
}

const FOUND = `echo "https://203.0.113.9/$id"; echo '{"User-Agent":"resolver","Retries":3}'`;

beforeAll(async () => {
  setUpCore({ dataDir: path.join(home, 'data') });
  port = await server.start(0);
});

beforeEach(() => writeFileSync(runs, ''));

afterAll(async () => {
  await server.stop();
  vi.unstubAllEnvs();
  rmSync(home, { recursive: true });
});

const asked = () => readFileSync(runs, 'utf8').split('\n').filter(Boolean);

async function ask(query: Record<string, string>, signal?: AbortSignal) {
  const parameters = new URLSearchParams({ ...query, t: getServerToken() });
  const answer = await fetch(`http://127.0.0.1:${port}/api/stream-info?${parameters}`, { signal });
  const { success, streamUrl, error } = (await answer.json()) as Record<string, unknown>;
  return success ? streamUrl : `${answer.status} ${error}`;
}

test('one lookup serves everybody who asks, and is remembered until a fresh one is wanted', async () => {
  ytDlp(FOUND);
  const [one, two] = await Promise.all([ask({ id: 'remembered1' }), ask({ id: 'remembered1', fresh: '1' })]);
  expect([one, two]).toEqual(Array(2).fill('https://203.0.113.9/remembered1'));
  await ask({ id: 'remembered1' });
  expect(asked()).toHaveLength(1);
  await ask({ id: 'remembered1', fresh: '1' });
  expect(asked()).toHaveLength(2);
  expect(streamHeaders.get('https://203.0.113.9/remembered1')).toEqual({ 'User-Agent': 'resolver' });
});

test('nothing to look for, and nothing found', async () => {
  ytDlp('exit 1');
  expect(await ask({ title: '  ', artist: 'Artist' })).toBe('400 no song');
  expect(await ask({ id: 'not-found-1' })).toBe(
    "500 Couldn't play this song. Try another version from search",
  );
});

test.each(['http://192.168.1.1/admin', 'http://localhost:8080/a', 'file:///etc/passwd', 'ytsearch:a'])(
  'yt-dlp is never sent to %s',
  async (url) => {
    ytDlp(FOUND);
    expect(await ask({ url, platform: 'soundcloud', id: '1' })).toMatch(/^500 /);
    expect(asked()).toEqual([]);
  },
);

test('of five songs asked for quickly the last is served first, and no lookup of the others goes on', async () => {
  ytDlp(`case "$id" in *5) ${FOUND};; *) sleep 600; esac`);
  const skipped = ['song-number1', 'song-number2', 'song-number3', 'song-number4'].map((id) => {
    const gone = new AbortController();
    return { gone, answer: ask({ id }, gone.signal).catch(() => 'left') };
  });
  await expect.poll(() => ytdlpQueue.stats()).toMatchObject({ running: { play: 2 }, pending: 2 });
  const last = ask({ id: 'song-number5' });
  for (const { gone } of skipped) gone.abort();
  expect(await last).toBe('https://203.0.113.9/song-number5');
  expect(asked().filter((id) => /[34]$/.test(id))).toEqual([]);
  await expect.poll(() => ytdlpQueue.stats().running.total).toBe(0);
});

test('a lookup that its listener left goes on while nothing else is asked for', async () => {
  ytDlp(`until [ -e '${home}/go' ]; do sleep 0.01; done; ${FOUND}`);
  const gone = new AbortController();
  const left = ask({ id: 'left-alone1' }, gone.signal).catch(() => 'left');
  await expect.poll(asked).toEqual(['left-alone1']);
  gone.abort();
  expect(await left).toBe('left');
  writeFileSync(`${home}/go`, '');
  expect(await ask({ id: 'left-alone1', next: '1' })).toBe('https://203.0.113.9/left-alone1');
  expect(asked()).toHaveLength(1);
});
