import { expect, test } from 'vitest';
import { engineSwitches, parseSwitches } from './engine-switches';

test('development switches: blanks and empty entries are dropped, a value may be empty', () => {
  expect(parseSwitches(' lang=fr ;; no-sandbox;proxy=a=b;empty=;=odd')).toEqual([
    ['lang', 'fr'],
    ['no-sandbox'],
    ['proxy', 'a=b'],
    ['empty', ''],
    ['=odd'],
  ]);
  expect(parseSwitches(undefined)).toEqual([]);
});

test('only Linux turns its graphics buffers off, unless told not to', () => {
  const names = (platform: NodeJS.Platform, env = {}) => engineSwitches(platform, env).map(([name]) => name);
  const buffers = 'disable-gpu-memory-buffer-video-frames';
  expect(names('linux')).toContain(buffers);
  expect(names('linux', { PLOVIK_SKIP_GPU_BUFFER_FLAGS: '1' })).not.toContain(buffers);
  expect(names('win32')).not.toContain(buffers);
  expect(names('darwin')).not.toContain('disable-features');
});
