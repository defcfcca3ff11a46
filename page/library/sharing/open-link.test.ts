// @vitest-environment happy-dom

import { expect, test, vi } from 'vitest';
import { createState } from '../../shell/state';
import { isImporting } from '../imports-under-way';
import { importSharedPlaylist } from './open-link';

test('a shared playlist that waits for its titles counts as an import, which keeps the library in place', async () => {
  createState();
  let answer = (_: Response) => {};
  const answered = new Promise<Response>((resolve) => {
    answer = resolve;
  });
  vi.stubGlobal('fetch', () => answered);
  const opening = importSharedPlaylist(
    `plovik://playlist?p=j${btoa(JSON.stringify({ v: 1, n: 'Road', t: [['y', 'abcdefghijk']] }))}`,
  );
  await vi.waitFor(() => expect(isImporting()).toBe(true));
  answer(new Response(null, { status: 404 }));
  await opening;
  expect(isImporting()).toBe(false);
});
