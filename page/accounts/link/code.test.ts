import { expect, test } from 'vitest';
import { codeInLink, linkWithCode, makeCode, readCode } from './code';

test('a code comes back out of its own link', () => {
  const code = makeCode();
  expect(codeInLink(linkWithCode(code))).toBe(code);
});

test.each([
  [' abcd efgh ', 'ABCDEFGH'],
  ['ABCD-EF23', 'ABCDEF23'],
  ['ABCD-EFG', null],
  ['ABCD-EFG0', null],
])('typed as "%s", the code is %s', (typed, code) => {
  expect(readCode(typed)).toBe(code);
});

test.each([
  ['plovik://link/?from=x&code=abcd-efgh', 'ABCDEFGH'],
  ['PLOVIK://link?code=ABCD%2DEFGH', 'ABCDEFGH'],
  ['plovik://link?code=AB_CD', null],
  ['plovik://link?code=YOU-HAVE-WON-PRESS-CONTINUE', null],
  ['plovik://link?code=', null],
  ['plovik://links?code=ABCD', null],
  ['plovik://playlist?code=ABCD', null],
])('%s holds the code %s', (link, code) => {
  expect(codeInLink(link)).toBe(code);
});
