import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { createPageErrorLog, log, logDir, logError, tail } from './logger';

let home: string;

beforeAll(() => {
  home = mkdtempSync(join(tmpdir(), 'selvo-log-'));
  vi.stubEnv('PLOVIK_DATA_DIR', home);
});
afterAll(() => {
  vi.unstubAllEnvs();
  rmSync(home, { recursive: true, force: true });
});

test('an entry tells its time and level, and is cut to its first 800 characters', () => {
  log('warn', 'x'.repeat(801));
  logError('Broken', new Error('of glass'));
  log('INFO', null);
  const [long, error, nothing] = tail(3);
  expect(long).toMatch(/^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d\.\d{3}Z \[warn\] x{800}$/);
  expect(error).toMatch(/ \[ERROR\] Broken: of glass$/);
  expect(nothing).toMatch(/ \[INFO\] null$/);
});

test('a log past its size moves aside and replaces the older copy', () => {
  const file = join(logDir(), 'plovik.log');
  mkdirSync(logDir(), { recursive: true });
  writeFileSync(`${file}.1`, 'older');
  writeFileSync(file, 'x'.repeat(1024 * 1024));
  log('INFO', 'still fits');
  expect(readFileSync(`${file}.1`, 'utf8')).toBe('older');
  log('INFO', 'starts a new file');
  expect(readdirSync(logDir())).toHaveLength(2);
  expect(tail(9)).toHaveLength(1);
});

test('a log that can’t move aside goes on', () => {
  const file = join(logDir(), 'plovik.log');
  rmSync(`${file}.1`);
  mkdirSync(join(`${file}.1`, 'in the way'), { recursive: true });
  writeFileSync(file, `${'x'.repeat(1024 * 1024)}\n`);
  log('INFO', 'not lost');
  expect(tail(1)[0]).toMatch(/not lost$/);
});

test('at most twenty page errors a minute are written', () => {
  vi.useFakeTimers({ now: 0 });
  const write = vi.fn();
  const report = createPageErrorLog(write);
  report(null);
  for (let i = 0; i < 20; i++) report({ message: 'again', stack: 'at here' });
  expect(write).toHaveBeenCalledTimes(19);
  expect(write).toHaveBeenLastCalledWith('ERROR', 'again: at here');
  vi.setSystemTime(60_000);
  report({ message: 'too soon' });
  expect(write).toHaveBeenCalledTimes(19);
  vi.setSystemTime(60_001);
  report({ level: 'WARN', message: 'later' });
  expect(write).toHaveBeenLastCalledWith('WARN', 'later');
  vi.useRealTimers();
});
