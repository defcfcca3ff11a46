// @vitest-environment happy-dom

import { expect, test } from 'vitest';
import { placeUsualHint } from './slider-ticks';

test.each([
  [4, 40, 13, '', '0.25'],
  [1, 100, 100, 'last', '1'],
  [20, 100, 20, 'first', '0'],
])('from %i to %i, the word for the usual %i stands there', (min, max, usual, end, share) => {
  document.body.innerHTML = `<div class="setting-item">
    <input type="range" min="${min}" max="${max}" value="${usual}" />
    <div class="setting-hints"><span>a</span><span data-usual>Default</span><span>b</span></div></div>`;
  placeUsualHint(document.querySelector('input') as HTMLInputElement);
  const hint = document.querySelector<HTMLElement>('[data-usual]');
  expect([hint?.dataset.usual, hint?.style.getPropertyValue('--p')]).toEqual([end, share]);
});
