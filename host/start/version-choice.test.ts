import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { newer } from '../../shared/version';
import {
  type BootState,
  beginStart,
  confirmBootTry,
  startChosenVersion,
  undoBootTry,
} from './version-choice';

vi.mock('original-fs', () => import('node:fs'));

const installed = '2.2.0';
let dir: string;
const stateFile = () => join(dir, 'state.json');
const stored = () => JSON.parse(readFileSync(stateFile(), 'utf8'));
const store = (state: object) => writeFileSync(stateFile(), JSON.stringify(state));

beforeEach(() => {
  dir = mkdtempSync(join(tmpdir(), 'selvo-boot-'));
  writeFileSync(join(dir, 'app-2.3.0.asar'), '');
});
afterEach(() => rmSync(dir, { recursive: true, force: true }));

/** One process start; gives what ran. */
function boot(broken = false): string[] {
  const ran: string[] = [];
  const start = (archive: string | null) => {
    if (archive && broken) throw new Error('broken');
    ran.push(archive ? archive.slice(dir.length + 1) : 'installed');
  };
  startChosenVersion({ dir, installed, start, startOver: () => ran.push('another process') });
  return ran;
}

test.each([
  ['2.10.0', '2.9.9', true],
  ['2.2.22', '2.2.3', true],
  ['2.2', '2.2.0', false],
  ['2.2.0', '2.2.0', false],
  ['2.2.0', '3.0.0', false],
  ['3', '2.9.9', true],
  ['x.1', '0.0.9', true],
])('%s is newer than %s: %s', (version, than, expected) => {
  expect(newer(version, than)).toBe(expected);
});

test.each<[string, BootState, string | null, BootState]>([
  ['a newer download runs', { current: '2.3.0' }, '2.3.0', { current: '2.3.0', trying: '2.3.0' }],
  ['the installed version again', { current: '2.2.0' }, null, { current: '2.2.0', trying: null }],
  ['two parts are no release', { current: '2.3' }, null, { current: '2.3', trying: null }],
  ['nor is a suffix', { current: '2.3.0-beta' }, null, { current: '2.3.0-beta', trying: null }],
  ['an archive that vanished', { current: '2.4.0' }, null, { current: '2.4.0', trying: null }],
  [
    'one put aside',
    { current: '2.3.0', bad: '2.3.0' },
    null,
    { current: '2.3.0', bad: '2.3.0', trying: null },
  ],
  [
    'the first failed start is tried again',
    { current: '2.3.0', trying: '2.3.0' },
    '2.3.0',
    { current: '2.3.0', trying: '2.3.0', fails: 1 },
  ],
  [
    'the second puts it aside',
    { current: '2.3.0', trying: '2.3.0', fails: 1 },
    null,
    { current: '2.3.0', trying: null, fails: 0, bad: '2.3.0' },
  ],
  [
    'a count that is none begins anew',
    { current: '2.3.0', trying: '2.3.0', fails: { valueOf: 1 } as unknown as number },
    '2.3.0',
    { current: '2.3.0', trying: '2.3.0', fails: 1 },
  ],
])('%s', (_, found, live, state) => {
  expect(beginStart(found, installed, (version) => version === '2.3.0')).toEqual({ live, state });
});

test('without a state the installed version runs and nothing is written', () => {
  expect(boot()).toEqual(['installed']);
  expect(existsSync(stateFile())).toBe(false);
  expect(globalThis.SELVO_BOOT).toEqual({ shell: 1, dir, live: null, prev: null });
});

test('a development run reads no state', () => {
  store({ current: '2.3.0' });
  const start = vi.fn();
  startChosenVersion({ dir: null, installed, start, startOver: vi.fn() });
  expect(start.mock.calls).toEqual([[null]]);
  expect(globalThis.SELVO_BOOT).toBeNull();
});

test('a window that opened confirms the version, and later starts count afresh', () => {
  store({ current: '2.3.0', trying: '2.3.0', kept: 'by another release' });
  expect(boot()).toEqual(['app-2.3.0.asar']);
  confirmBootTry('2.3.0');
  expect(stored()).toEqual({
    current: '2.3.0',
    trying: null,
    fails: 0,
    good: '2.3.0',
    kept: 'by another release',
  });
});

test('code that fails while loading is put aside, and the installed version runs in a process of its own', () => {
  store({ current: '2.3.0' });
  expect(boot(true)).toEqual(['another process']);
  undoBootTry();
  expect(stored()).toMatchObject({ bad: '2.3.0', trying: null });
  expect(boot()).toEqual(['installed']);
});

test('a disk that doesn’t keep which version failed never has it started in a circle', () => {
  store({ current: '2.3.0' });
  // Its draft can't be written over a folder.
  mkdirSync(`${stateFile()}.${process.pid}.tmp`);
  expect(() => boot(true)).toThrow('broken');
});

test('starts that open no window on purpose never put a good version aside', () => {
  store({ current: '2.3.0', good: '2.3.0' });
  for (let start = 0; start < 3; start++) {
    expect(boot()).toEqual(['app-2.3.0.asar']);
    undoBootTry();
  }
  expect(stored()).toEqual({ current: '2.3.0', good: '2.3.0' });
});

test('giving a start back keeps what the running copy wrote meanwhile', () => {
  store({ current: '2.3.0', trying: '2.3.0', fails: 1, bad: '2.1.0' });
  boot();
  store({ ...stored(), current: '2.4.0', good: '2.3.0' });
  undoBootTry();
  expect(stored()).toEqual({ current: '2.4.0', good: '2.3.0', trying: '2.3.0', fails: 1, bad: '2.1.0' });
});

test('a damaged state is no state', () => {
  mkdirSync(dir, { recursive: true });
  writeFileSync(stateFile(), '{"current": "2.3');
  expect(boot()).toEqual(['installed']);
  undoBootTry();
  confirmBootTry('2.3.0');
  expect(readFileSync(stateFile(), 'utf8')).toBe('{"current": "2.3');
});
