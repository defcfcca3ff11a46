import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { listCachedFiles } from './cache';

vi.mock('electron', () => ({}));

test('only files that the caches can have written are theirs', async () => {
  const data = mkdtempSync(join(tmpdir(), 'selvo-cache-'));
  const files = {
    tracks: ['dQw4w9WgXcQ.opus', 'a_b-1.M4A', '01 - My own song.mp3', 'Intro.mp3', 'a_b-1.temp.opus'],
    thumbnails: ['a_b-1.jpg', `proxy-${'0f'.repeat(20)}.img`, 'june.jpg', 'localcover_local_0.jpg'],
  };
  for (const [folder, names] of Object.entries(files)) {
    mkdirSync(join(data, folder, 'inner.mp3'), { recursive: true });
    for (const name of names) writeFileSync(join(data, folder, name), 'x');
  }
  writeFileSync(join(data, 'metadata.json'), '{"a_b-1": {}}');
  const found = (await listCachedFiles(data)).map((file) => basename(file));
  expect(found.sort()).toEqual(['a_b-1.M4A', 'a_b-1.jpg', 'dQw4w9WgXcQ.opus', files.thumbnails[1]]);
  rmSync(data, { recursive: true });
  expect(await listCachedFiles(data)).toEqual([]);
});
