import { mkdtempSync, rmSync } from 'node:fs';
import http, { type IncomingHttpHeaders, type OutgoingHttpHeaders } from 'node:http';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { text } from 'node:stream/consumers';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { MAX_BODY_LENGTH, readRequestBody, sendJson } from './answers';
import { ApiServer, type Call } from './api-server';
import { getServerToken, livePort, PORT, setUpCore } from './core';

interface Asked {
  method?: string;
  headers?: OutgoingHttpHeaders;
  body?: string;
}

interface Answered {
  status: number;
  headers: IncomingHttpHeaders;
  body: string;
}

const dataDir = mkdtempSync(path.join(tmpdir(), 'selvo-api-'));
const logged: string[] = [];
let token = '';
let served: Call[] = [];

const server = new ApiServer(async (call) => {
  if (call.path === '/api/breaks') throw new Error('no luck');
  if (call.path === '/api/breaks-late') {
    call.response.writeHead(200, { 'Content-Length': 100 });
    call.response.write('half');
    throw new Error('no luck');
  }
  if (!['/api/echo', '/api/lyrics-stream', '/api/spotify-callback'].includes(call.path)) return false;
  const body = await readRequestBody(call.request);
  served.push(call);
  sendJson(call.response, 200, { query: call.query, length: body.length });
  return true;
});

beforeAll(async () => {
  setUpCore({ dataDir, log: (level, message) => logged.push(`${level} ${message}`) });
  token = getServerToken();
  await server.start(0);
});
beforeEach(() => {
  served = [];
});
afterAll(async () => {
  await server.stop();
  rmSync(dataDir, { recursive: true });
});

function ask(target: string, { method = 'GET', headers = {}, body }: Asked = {}): Promise<Answered> {
  return new Promise((resolve, reject) => {
    const options = { host: '127.0.0.1', port: livePort(), path: target, method, headers, agent: false };
    const request = http.request(options, (answer) => {
      text(answer).then(
        (got) => resolve({ status: answer.statusCode ?? 0, headers: answer.headers, body: got }),
        reject,
      );
    });
    request.on('error', reject);
    request.end(body);
  });
}

const withHeaders = (headers: OutgoingHttpHeaders) => ({ 'X-Plovik-Token': token, ...headers });

test.each<[string, OutgoingHttpHeaders, number]>([
  ['no Origin', {}, 200],
  ['a page from a file', { Origin: 'null' }, 200],
  ['a file address', { Origin: 'file:///app/index.html' }, 200],
  ['this machine at any port', { Origin: 'http://localhost:5173' }, 200],
  ['this machine by its newer address', { Origin: 'http://[::1]:80' }, 200],
  ['another site', { Origin: 'https://example.com' }, 403],
  ['another site named like this machine', { Origin: 'http://127.0.0.1.example.com' }, 403],
  ['no address at all', { Origin: 'localhost' }, 403],
  ['Host with a port', { Host: 'localhost:38472' }, 200],
  ['Host in brackets', { Host: '[::1]:38472' }, 200],
  ['a foreign Host', { Host: 'music.example.com' }, 403],
  ['a Host in capitals', { Host: 'LOCALHOST' }, 403],
])('with the right token, %s is answered as it should', async (_, headers, status) => {
  const answer = await ask('/api/echo', { headers: withHeaders(headers) });
  expect(answer.status).toBe(status);
  expect(answer.headers['access-control-allow-origin']).toBe('*');
  if (status === 403) expect(answer.body).toBe('{"success":false,"error":"forbidden"}');
  expect(served).toHaveLength(status === 403 ? 0 : 1);
});

test('only the right token opens the API, as a header or as the last query value', async () => {
  const wrong = token.replace(/^./, (digit) => (digit === '0' ? '1' : '0'));
  const statuses = await Promise.all([
    ask('/api/echo'),
    ask('/api/echo', { headers: { 'X-Plovik-Token': wrong } }),
    ask('/api/echo', { headers: { 'X-Plovik-Token': `${token}0` } }),
    ask('/api/echo', { headers: { 'x-PLOVIK-token': token } }),
    ask(`/api/echo?t=${token}&t=${wrong}`),
    ask(`/api/echo?t=${wrong}&t=${token}`),
  ]);
  expect(statuses.map(({ status }) => status)).toEqual([403, 403, 403, 200, 403, 200]);
});

test('the feed serves programs without a token, and no page', async () => {
  expect((await ask('/api/lyrics-stream')).status).toBe(200);
  expect((await ask('/api/spotify-callback')).status).toBe(200);
  expect((await ask('/api/lyrics-stream', { headers: withHeaders({ Origin: 'null' }) })).status).toBe(403);
});

test('OPTIONS is answered before the token is asked for, but not to another site', async () => {
  const answer = await ask('/anything', { method: 'OPTIONS' });
  expect(answer).toMatchObject({ status: 204, body: '' });
  expect(answer.headers['access-control-allow-methods']).toBe('GET, POST, OPTIONS');
  const foreign = await ask('/api/echo', { method: 'OPTIONS', headers: { Origin: 'https://example.com' } });
  expect(foreign.status).toBe(403);
});

test('what no route takes is not found', async () => {
  for (const target of ['/', '/api', '/api/echo/', '/api/Echo']) {
    const answer = await ask(target, { headers: withHeaders({}) });
    expect(answer).toMatchObject({ status: 404, body: 'Not found' });
  }
});

test('query texts arrive decoded, and names that objects have of their own are harmless', async () => {
  const answer = await ask(`/api/echo?q=a+b%26c&empty&q=caf%C3%A9&t=${token}`);
  expect(JSON.parse(answer.body).query).toEqual({ q: 'café', empty: '', t: token });
  expect(served[0]?.query.constructor).toBeUndefined();
});

test('a body is read up to the cap, and not one character further', async () => {
  const most = await ask(`/api/echo?t=${token}`, { method: 'POST', body: 'x'.repeat(MAX_BODY_LENGTH) });
  expect(JSON.parse(most.body).length).toBe(MAX_BODY_LENGTH);
  const more = await ask(`/api/echo?t=${token}`, { method: 'POST', body: 'x'.repeat(MAX_BODY_LENGTH + 1) });
  expect(more).toMatchObject({ status: 413, body: '{"success":false,"error":"payload too large"}' });
  expect(served).toHaveLength(1);
});

test('a route that fails is logged without its query, and the server goes on', async () => {
  const answer = await ask(`/api/breaks?secret=1&t=${token}`);
  expect(answer).toMatchObject({ status: 500, body: '{"success":false,"error":"internal error"}' });
  expect(logged.at(-1)).toMatch(/^error Request handler error: \/api\/breaks: Error: no luck/);
  expect(logged.join()).not.toContain(token);
  await expect(ask(`/api/breaks-late?t=${token}`)).rejects.toThrow('aborted');
  expect((await ask(`/api/echo?t=${token}`)).status).toBe(200);
});

test('a port that is taken leads to another one, which addresses then follow', async () => {
  const taken = livePort();
  const second = new ApiServer(() => false);
  const port = await second.start(taken);
  expect(port).not.toBe(taken);
  expect(livePort()).toBe(port);
  await second.stop();
  expect(livePort()).toBe(PORT);
});
