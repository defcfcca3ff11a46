import { mkdirSync, mkdtempSync, readdirSync, renameSync, rmdirSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { SpareCopies } from './copies';
import { findCopy } from './find-copy';

vi.mock('electron', () => ({}));
vi.mock('../start/version-choice', () => ({}));
vi.mock('../system/logger');

test('the last minutes before a start are worth waiting for, and later pages wait for nothing', async () => {
  const copies = new SpareCopies(mkdtempSync(join(tmpdir(), 'copies-')));
  onTestFinished(() => rmSync(copies.folder, { recursive: true }));
  const copy = { storage: 'a', number: 2, texts: { list: 'songs' } };
  copies.writeAtOnce(copy);
  const file = join(copies.folder, readdirSync(copies.folder)[0] as string);
  renameSync(file, `${file}.away`);
  mkdirSync(file);
  const find = (isStart: boolean) =>
    findCopy(copies, { storage: 'a', number: 1, isTorn: false }, ({ number }) => number > 1, isStart);

  expect(await find(false)).toBeNull();
  const found = find(true);
  rmdirSync(file);
  renameSync(`${file}.away`, file);
  expect(await found).toEqual(copy);
});
