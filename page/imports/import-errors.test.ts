// @vitest-environment happy-dom

import { expect, test, vi } from 'vitest';
import { classifyImportError } from './import-errors';

type Case = [...Required<Parameters<typeof classifyImportError>>, code: string];

test.each<Case>([
  ['spotify', 400, { error: 'Invalid Spotify playlist URL' }, 'not_found'],
  ['spotify', 500, { error: 'Network error connecting to Spotify' }, 'network'],
  ['spotify', new TypeError('Failed to fetch'), '', 'network'],
  ['spotify', 404, {}, 'spotify_not_found'],
  ['spotify', 404, 'gone', 'not_found'],
  ['spotify', 403, { error: 'Private playlist', code: 'spotify_error' }, 'spotify_forbidden'],
  ['spotify', 403, 'no', 'restricted'],
  ['spotify', 429, {}, 'spotify_rate_limited'],
  ['spotify', 409, { code: 'spotify_incomplete' }, 'spotify_incomplete'],
  ['spotify', 401, { error: 'Spotify returned status 401' }, 'private'],
  ['spotify', 502, { error: 'Spotify returned status 502', status: 404 }, 'unknown'],
  ['apple', 400, { error: 'Not an Apple Music link' }, 'unknown'],
  ['apple', 400, { error: 'Invalid Apple Music playlist URL' }, 'not_found'],
  ['apple', 429, { error: 'rate_limit' }, 'rate_limit'],
  ['apple', 0, { error: 'restricted', status: 403 }, 'private'],
  ['apple', 504, { error: 'network' }, 'network'],
  ['link', 403, { code: 'yandex_region' }, 'yandex_region'],
  ['link', 404, { code: 'yandex_private' }, 'yandex_private'],
  ['link', 500, { error: 'Sign in to confirm your age' }, 'private'],
  ['link', 500, { error: 'The playlist does not exist' }, 'not_found'],
  ['link', 500, { error: 'This video is restricted' }, 'restricted'],
])('%s, %s, %j is %s', (provider, cause, body, code) => {
  expect(classifyImportError(provider, cause, body).code).toBe(code);
});

test('the hint fits the service and tells how long to wait', () => {
  expect(String(classifyImportError('link', 429, { error: 'Retry-After: 30' }).hint)).toBe(
    'Try again in 30s',
  );
  expect(classifyImportError('link', 500, {}).hint).toBe('Check the link');
  expect(classifyImportError('apple', 500, {}).hint).toBe('Try the Export files method');
});

test('without a network, that is the reason, unless the service has named one', () => {
  vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false);
  expect(classifyImportError('apple', 404, {}).code).toBe('network');
  expect(classifyImportError('spotify', 404, {}).code).toBe('spotify_not_found');
});
