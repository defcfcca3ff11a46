// @vitest-environment happy-dom

import { expect, test, vi } from 'vitest';
import { createState } from '../../shell/state';
import { set } from '../../shell/storage/settings';
import { setCoverBg } from './cover-background';

test('a cover that still fades away keeps its layer', async () => {
  document.body.innerHTML = '<div class="cover-bg-layer"></div><div class="cover-bg-layer"></div>';
  HTMLImageElement.prototype.decode = async () => {};
  createState();
  set('themeMode', 'auto');
  const layers = [...document.querySelectorAll<HTMLElement>('.cover-bg-layer')];
  const shown = () => layers.find((layer) => layer.classList.contains('on'));
  setCoverBg('first');
  await vi.waitFor(() => expect(shown()).toBeDefined());
  const fading = shown();
  setCoverBg('');
  setCoverBg('next');
  await vi.waitFor(() => expect(shown()).toBeDefined());
  expect(shown()).not.toBe(fading);
});
