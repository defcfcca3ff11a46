import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { core, setUpCore } from '../../core';
import { readFetchedLyrics } from './files';

const home = mkdtempSync(path.join(tmpdir(), 'selvo-lyrics-'));
beforeAll(() => setUpCore({ dataDir: home }));
afterAll(() => rmSync(home, { recursive: true }));

test('copies that were kept under the name of a channel are still found', () => {
  // Both named for "Velvet Kiosk - Topic".
  writeFileSync(path.join(core.lyricsDir, '152efade20a1c05a_genius.lrc'), 'by its key');
  writeFileSync(path.join(core.lyricsDir, 'velvet_kiosk_-_topic___low.lrc'), 'by its letters');
  for (const artist of ['Velvet Kiosk', 'Velvet Kiosk - Topic']) {
    expect(readFetchedLyrics({ title: 'Low', artist }, 'genius')).toBe('by its key');
    expect(readFetchedLyrics({ title: 'Low', artist }, 'lrclib')).toBe('by its letters');
  }
});
