import { resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import { expect, test } from 'vitest';
import { isOwnPage } from './pages';

const root = resolve('/opt/selvo');
const file = (path: string) => pathToFileURL(resolve(path)).href;

test.each([
  [file('/opt/selvo/build/pages/index.html'), true],
  [`${file('/opt/selvo/build/pages/index.html')}?settings=film#top`, true],
  [file('/opt/selvo-evil/index.html'), false],
  [file('/opt/other/index.html'), false],
  [`${file('/opt/selvo')}/../other/index.html`, false],
  [`${file('/opt/selvo')}/..%2fother/index.html`, false],
  ['file://server/opt/selvo/build/pages/index.html', false],
  ['https://selvo.example/opt/selvo/index.html', false],
  ['data:text/html,hello', false],
  ['', false],
])('%s is an own page: %s', (address, own) => {
  expect(isOwnPage(address, root)).toBe(own);
});
