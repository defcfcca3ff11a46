import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { findDownloadedFile, savedName } from './download-folder';

test.each([
  ['AC/DC', 'Who  Made\tWho? ', 'ACDC - Who Made Who'],
  ['Sigur Rós', 'Ára bátur', 'Sigur Rós - Ára bátur'],
  ['.38 Special', '...Ready', '38 Special - ...Ready'],
  ['A\0da\x07', 'Tide\u202Eexe.', 'Ada - Tideexe.'],
  ['', '', 'unknown artist - untitled'],
])('a song by "%s" called "%s"', (artist, title, name) => {
  expect(savedName(artist, title)).toBe(name);
});

test('a name is never longer than a disk takes, nor cut inside a character', () => {
  const name = savedName('ab', '海'.repeat(200));
  expect(name).toBe(`ab - ${'海'.repeat(78)}`);
  expect(Buffer.byteLength(`${name}.flac`)).toBeLessThan(255);
});

test("a file that was named by the channel is still the artist's song", async () => {
  const dir = await mkdtemp(path.join(tmpdir(), 'downloads-'));
  onTestFinished(() => rm(dir, { recursive: true }));
  const file = 'Velvet Kiosk - Topic - Low.opus';
  await writeFile(path.join(dir, file), '');
  for (const artist of ['Velvet Kiosk', 'Velvet Kiosk - Topic'])
    expect(await findDownloadedFile('Low', artist, dir)).toBe(file);
});
