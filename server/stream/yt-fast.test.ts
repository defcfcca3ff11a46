import { beforeEach, expect, test, vi } from 'vitest';
import { type GuardedAnswer, guardedFetch, readBody } from '../outside/guarded-fetch';
import { requestText, type TextAnswer, type TextRequest } from '../outside/request-text';
import { streamHeaders } from './stream-memory';
import { fastYouTubeStream, VOS_UA } from './yt-fast';

vi.mock('../core', async (original) => ({ ...(await original<object>()), core: {} }));
vi.mock('../outside/guarded-fetch');
vi.mock('../outside/request-text');

const ID = 'abcdefghijk';
const audio = (itag: number) => ({ itag, mimeType: 'audio/webm', url: `https://media/${itag}` });

/** What YouTube answers: its front page, the player's answers in turn, and the status of each media address. */
let youtube: { visitors: string[]; player: object[]; media: Record<string, number> };
let asked: string[];

beforeEach(() => {
  asked = [];
  vi.mocked(requestText).mockImplementation(
    async (address: string, request: TextRequest): Promise<TextAnswer> => {
      if (new URL(address).pathname === '/') {
        asked.push('visitor');
        return { status: 200, text: `<script>{"VISITOR_DATA":"${youtube.visitors.shift() ?? ''}"}</script>` };
      }
      asked.push(`player as ${request.headers['X-Goog-Visitor-Id']}`);
      return { status: 200, text: JSON.stringify(youtube.player.shift() ?? {}) };
    },
  );
  vi.mocked(guardedFetch).mockImplementation(async (address) => {
    const itag = address.replace('https://media/', '');
    asked.push(`probe ${itag}`);
    return { status: youtube.media[itag] ?? 403 } as GuardedAnswer;
  });
  vi.mocked(readBody).mockResolvedValue(Buffer.alloc(1024));
});

test('the best audio that its host really serves', async () => {
  const video = { itag: 18, mimeType: 'video/mp4', url: 'https://media/18' };
  const sealed = { itag: 251, mimeType: 'audio/webm' };
  const adaptiveFormats = [video, sealed, audio(141), audio(140), audio(250)];
  const answer = { playabilityStatus: { status: 'OK' }, streamingData: { adaptiveFormats } };
  youtube = { visitors: ['one'], player: [answer, answer], media: { 250: 206 } };
  expect(await fastYouTubeStream('', ID)).toBe('https://media/250');
  expect(asked).toEqual(['visitor', 'player as one', 'probe 140', 'probe 250']);
  expect(streamHeaders.get('https://media/250')).toEqual({ 'User-Agent': VOS_UA });

  youtube.media = { 141: 200 };
  expect(await fastYouTubeStream('', ID), 'only the two best are tried').toBe(null);
});

test('a login that YouTube asks for is met once, as a new visitor', async () => {
  const login = { playabilityStatus: { status: 'LOGIN_REQUIRED' } };
  youtube = { visitors: ['two', 'three'], player: [login, login], media: {} };
  expect(await fastYouTubeStream('', ID)).toBe(null);
  expect(asked).toEqual(['player as one', 'visitor', 'player as two']);
});

test('no id, no request; no connection, no stream', async () => {
  expect(await fastYouTubeStream('https://example.com/', 'abc')).toBe(null);
  expect(asked).toEqual([]);
  vi.mocked(requestText).mockRejectedValue(new Error('timed out'));
  expect(await fastYouTubeStream('', ID)).toBe(null);
});

test('a song looked up ahead isn’t asked for again when it starts meanwhile', async () => {
  const answer = { playabilityStatus: { status: 'OK' }, streamingData: { adaptiveFormats: [audio(251)] } };
  youtube = { visitors: [], player: [answer], media: { 251: 206 } };
  const streams = await Promise.all([fastYouTubeStream('', ID), fastYouTubeStream('', ID)]);
  expect(streams).toEqual(['https://media/251', 'https://media/251']);
  expect(asked.filter((request) => request.startsWith('player'))).toHaveLength(1);
});

test('a live stream is left to yt-dlp: its addresses give a few seconds each', async () => {
  const live = {
    playabilityStatus: { status: 'OK' },
    videoDetails: { isLive: true },
    streamingData: { adaptiveFormats: [audio(140)] },
  };
  youtube = { visitors: [], player: [live], media: { 140: 200 } };
  expect(await fastYouTubeStream('', ID)).toBe(null);
});
