import { afterEach, expect, test, vi } from 'vitest';
import { addTokenToRequests } from './request-token';

afterEach(() => vi.unstubAllGlobals());

test.each([
  ['http://127.0.0.1:38472/api/search?q=a', 'secret'],
  ['http://127.0.0.1:38472/api/stream-info?id=a&t=secret', null],
  ['http://127.0.0.1:38472/api/stream-info?url=watch%3Fv%3Da%26t%3D5', 'secret'],
  ['https://songs.example/api/search', null],
])('%s goes out with the token header %s', async (address, token) => {
  const send = vi.fn<typeof fetch>(async () => new Response());
  vi.stubGlobal('window', { hostAPI: { serverToken: 'secret' }, fetch: send });
  addTokenToRequests();
  await window.fetch(address);
  expect(new Headers(send.mock.lastCall?.[1]?.headers).get('X-Plovik-Token')).toBe(token);
});
