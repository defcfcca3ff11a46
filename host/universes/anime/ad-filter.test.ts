import { mkdtempSync, rmSync, utimesSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeEach, expect, test, vi } from 'vitest';
import { requestText } from '../../../server/outside/request-text';
import { AdFilter } from './ad-filter';

vi.mock('../../system/logger');
vi.mock('../../../server/outside/request-text', { spy: true });

let file = '';
const start = () => new AdFilter(file, ['first', 'second'], () => {});
const blocks = (filter: AdFilter, host: string) =>
  filter.blocks(`https://${host}/a.js`, 'script', 'https://site.example/');
const listsSay = (first: string, second: string) =>
  vi
    .mocked(requestText)
    .mockClear()
    .mockImplementation(async (list) => ({ status: 200, text: list === 'first' ? first : second }));

beforeEach(async () => {
  const folder = mkdtempSync(join(tmpdir(), 'selvo-ads-'));
  file = join(folder, 'filter.bin');
  listsSay('[Adblock Plus 2.0]\n||old.example^', '! Title\n##.sponsor\n##.elsewhere');
  await start().keepFresh();
  return () => rmSync(folder, { recursive: true });
});

test("the next run's very first request meets the saved filter, and nothing is downloaded for a day", async () => {
  listsSay('', '');
  const filter = start();
  expect(await Promise.all([blocks(filter, 'old.example'), blocks(filter, 'player.example')])).toEqual([
    true,
    false,
  ]);
  expect(await filter.hidingSheet('https://site.example/', ['sponsor'], [])).toMatch(/^\s*\.sponsor \{/);
  await filter.keepFresh();
  expect(requestText).not.toHaveBeenCalled();
});

test.each([
  ['new lists take its place', '! Title', [false, true]],
  ['it stays where a list is no list', '<html>Sign in to the hotel', [true, false]],
])('a day later %s', async (_name, second, blocked) => {
  utimesSync(file, 0, Date.now() / 1000 - 86_401);
  listsSay('! Title\n||new.example^', second);
  const filter = start();
  await filter.keepFresh();
  expect([await blocks(filter, 'old.example'), await blocks(filter, 'new.example')]).toEqual(blocked);
});

test('a damaged filter lets the site load, and is made anew', async () => {
  writeFileSync(file, 'rubbish');
  const filter = start();
  expect(await blocks(filter, 'old.example')).toBe(false);
  await filter.keepFresh();
  expect(await blocks(filter, 'old.example')).toBe(true);
});
