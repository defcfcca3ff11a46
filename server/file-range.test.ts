import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { ApiServer } from './api-server';
import { getServerToken, setUpCore } from './core';
import { sendFileWithRange } from './file-range';

const home = mkdtempSync(path.join(tmpdir(), 'selvo-range-'));
const file = path.join(home, 'song.opus');
const server = new ApiServer((call) => sendFileWithRange(call, call.query.empty ? `${file}.empty` : file));
let address: string;

beforeAll(async () => {
  setUpCore({ dataDir: home });
  writeFileSync(file, '0123456789');
  writeFileSync(`${file}.empty`, '');
  address = `http://127.0.0.1:${await server.start(0)}/api/x?t=${getServerToken()}`;
});

afterAll(async () => {
  await server.stop();
  rmSync(home, { recursive: true });
});

test.each([
  [undefined, 200, null, '0123456789'],
  ['items=0-1', 200, null, '0123456789'],
  ['bytes=0-', 206, 'bytes 0-9/10', '0123456789'],
  ['bytes=2-3', 206, 'bytes 2-3/10', '23'],
  ['Bytes= 8 - 99', 206, 'bytes 8-9/10', '89'],
  ['bytes=-3', 206, 'bytes 7-9/10', '789'],
  ['bytes=-99', 206, 'bytes 0-9/10', '0123456789'],
  ['bytes=1-2,5-6', 206, 'bytes 1-2/10', '12'],
  ['bytes=10-', 416, 'bytes */10', ''],
  ['bytes=5-4', 416, 'bytes */10', ''],
  ['bytes=-0', 416, 'bytes */10', ''],
  ['bytes=x', 416, 'bytes */10', ''],
])('range %s', async (range, status, part, body) => {
  const answer = await fetch(address, { headers: range ? { range } : {} });
  expect([answer.status, answer.headers.get('content-range'), await answer.text()]).toEqual([
    status,
    part,
    body,
  ]);
  expect(answer.headers.get('accept-ranges')).toBe('bytes');
  if (status < 300) expect(answer.headers.get('content-type')).toBe('audio/ogg; codecs=opus');
});

test('an empty file is served whole', async () => {
  const answer = await fetch(`${address}&empty=1`);
  expect([answer.status, await answer.text()]).toEqual([200, '']);
});
