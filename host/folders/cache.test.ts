import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { listCachedFiles } from './cache';

vi.mock('electron', () => ({}));

test('only files that the caches can have written are theirs', async () => {
  const data = mkdtempSync(join(tmpdir(), 'selvo-cache-'));
  const files = {
    tracks: ['dQw4w9WgXcQ.opus', 'a_b-1.M4A', '01 - My own song.mp3', 'Été.mp3', 'abc.aac', 'abc.temp.opus'],
    thumbnails: ['dQw4w9WgXcQ.jpg', 'proxy-0f.img', 'holiday in june.jpg', 'notes.txt'],
  };
  for (const [folder, names] of Object.entries(files)) {
    mkdirSync(join(data, folder, 'inner.mp3'), { recursive: true });
    for (const name of names) writeFileSync(join(data, folder, name), 'x');
  }
  const found = (await listCachedFiles(data)).map((file) => basename(file));
  expect(found.sort()).toEqual(['a_b-1.M4A', 'dQw4w9WgXcQ.jpg', 'dQw4w9WgXcQ.opus', 'proxy-0f.img']);
  rmSync(data, { recursive: true });
  expect(await listCachedFiles(data)).toEqual([]);
});
