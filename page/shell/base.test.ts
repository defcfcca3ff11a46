/// <reference path="../globals.d.ts" />

import { expect, test } from 'vitest';
import { pool } from './base';

test('pool keeps the order of the items and the limit', async () => {
  let running = 0;
  let most = 0;
  const results = await pool([5, 1, 3, 0, 2], 2, async (turns) => {
    most = Math.max(most, ++running);
    for (let turn = 0; turn < turns; turn++) await Promise.resolve();
    running--;
    return turns * 10;
  });
  expect(results).toEqual([50, 10, 30, 0, 20]);
  expect(most).toBe(2);
});

test('pool rejects after the running calls have ended, and starts no further one', async () => {
  const ended: number[] = [];
  const run = pool([1, 2, 3, 4], 2, async (item) => {
    if (item === 1) throw new Error('no answer');
    await Promise.resolve();
    ended.push(item);
  });
  await expect(run).rejects.toThrow('no answer');
  expect(ended).toEqual([2]);
});
