// @vitest-environment happy-dom

import { expect, test, vi } from 'vitest';
import { createState } from '../../shell/state';
import { renderTrending } from './trending';

test('the chart stays on show when the storage has no room for it', async () => {
  createState({} as Parameters<typeof createState>[0]);
  document.body.innerHTML = '<div id="row-trending"></div>';
  const tracks = [{ id: 'dz_1', title: 'Low', artist: 'Ann', thumbnail: '', url: '', duration: 1 }];
  vi.stubGlobal('fetch', async () => Response.json({ success: true, tracks }));
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new Error('full');
  });
  const titles = () => [...document.querySelectorAll('.sp-card-title')].map((title) => title.textContent);

  await renderTrending();
  expect(titles()).toEqual(['Low']);
  // The home is shown again.
  await renderTrending();
  expect(titles()).toEqual(['Low']);
});
