import { readdirSync, readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { channels } from '../../shared/bridge/channels';

const hostCode = readdirSync('host', { recursive: true, encoding: 'utf8' })
  .filter((file) => file.endsWith('.ts') && !file.endsWith('.test.ts'))
  .map((file) => readFileSync(`host/${file}`, 'utf8'))
  .join('\n');

// A message without a handler is dropped in silence, and Electron refuses a request's second handler.
test('every channel has its one handler', () => {
  const handled = [...hostCode.matchAll(/\bhandle\(\s*'([^']+)'/g)].map(([, name]) => name);
  expect(handled.sort()).toEqual(Object.keys(channels).sort());
});
