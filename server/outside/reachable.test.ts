import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, test, vi } from 'vitest';
import { isAnybodyThere } from './reachable';
import { openRequest } from './request';

const { origins } = vi.hoisted(() => ({ origins: { youtube: '', deezer: '' } }));
vi.mock('./origins', () => ({ origins }));

test('silence means no network, unless somebody has just answered; a refusal always does', async () => {
  const server = createServer((request, response) => request.url === '/song' && response.end());
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  Object.assign(origins, { youtube: origin, deezer: origin });
  expect(await isAnybodyThere(200)).toBe(false);
  (await openRequest(new URL('/song', origin))).resume();
  expect(await isAnybodyThere(200)).toBe(true);

  server.closeAllConnections();
  await new Promise((resolve) => server.close(resolve));
  expect(await isAnybodyThere(200)).toBe(false);
});
