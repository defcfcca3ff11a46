import { expect, test } from 'vitest';
import { listWindow } from './list-window';

test.each([
  ['at the top', { top: 0, height: 640, count: 1000 }, { first: 0, end: 25 }],
  ['with a heading above it', { top: -100, height: 640, count: 1000 }, { first: 0, end: 25 }],
  ['in the middle', { top: 500 * 64, height: 640, count: 1000 }, { first: 485, end: 525 }],
  ['a small step later', { top: 503 * 64, height: 640, count: 1000 }, { first: 485, end: 530 }],
  ['at the end', { top: 990 * 64, height: 640, count: 1000 }, { first: 975, end: 1000 }],
  ['shorter than the window', { top: 0, height: 640, count: 3 }, { first: 0, end: 3 }],
  ['shorter than where it was scrolled to', { top: 9000, height: 640, count: 3 }, { first: 3, end: 3 }],
])('a list %s', (_, { top, height, count }, rows) => {
  expect(listWindow(top, height, count)).toEqual(rows);
});
