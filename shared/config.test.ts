import { afterEach, expect, test } from 'vitest';
import { SELVO_CONFIG } from './config';

afterEach(() => {
  globalThis.SELVO_DEV_SERVER = undefined;
});

test.each([
  ['http://127.0.0.1:8080', true],
  ['https://selvo.example', true],
  ['https://selvo.example/', false],
  ['https://selvo.example/path', false],
  ['ftp://selvo.example', false],
  ['https://user@selvo.example', false],
  ['', false],
])('takes %s as the server: %s', (address, taken) => {
  const builtIn = SELVO_CONFIG.SERVER;
  globalThis.SELVO_DEV_SERVER = address;
  expect(SELVO_CONFIG.SERVER).toBe(taken ? address : builtIn);
  if (taken) expect(SELVO_CONFIG.FILM_URL).toBe(`${address}/`);
});
