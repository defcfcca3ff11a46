import { expect, test, vi } from 'vitest';
import { linkIn } from './links';

vi.mock('electron', () => ({}));

const long = (length: number) => 'plovik://'.padEnd(length, 'a');

test.each<[string, unknown[], string | undefined]>([
  ['the first of two', ['/opt/SELVO', 'plovik://link?code=A-1', 'plovik://x'], 'plovik://link?code=A-1'],
  ['capitals', ['PLOVIK://playlist?p=a%20b'], 'PLOVIK://playlist?p=a%20b'],
  ['the longest', [long(30_000)], long(30_000)],
  ['one too long', [long(30_001)], undefined],
  ['an empty one', ['plovik://'], undefined],
  ['a part of an argument', ['--open=plovik://x'], undefined],
  ['a quote', ["plovik://x'"], undefined],
  ['a second line', ['plovik://x\n'], undefined],
  ['something else than text', [undefined, 5], undefined],
])('among the arguments: %s', (_, argv, link) => {
  expect(linkIn(argv)).toBe(link);
});
