// @vitest-environment happy-dom

import { readdirSync, readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { setUpSettingControls } from './controls';
import { addMissingTicks, addSliderTicks, placeUsualHint } from './slider-ticks';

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

test.each([
  ['<span>50%</span>', 50, [5, 100, 5, 45]],
  ['<span data-usual>Normale (1.0x)</span>', 10, [5, 25, 1, 10]],
  ['<span data-usual>Default</span>', 100, [80, 130, 5, 100]],
])('%s stands at %f', (hint, value, [min = 0, max = 0, step, usual]) => {
  document.body.innerHTML = `<div class="setting-item">
    <input type="range" min="${min}" max="${max}" step="${step}" value="${usual}" />
    <div class="setting-hints"><span>a</span>${hint}<span>b</span></div></div>`;
  addSliderTicks(document.querySelector('input') as HTMLInputElement);
  const tick = document.querySelectorAll<HTMLElement>('.slider-ticks .major')[1];
  expect(Number(tick?.style.getPropertyValue('--p'))).toBeCloseTo((value - min) / (max - min));
});

test('no slider of Settings loses the hint between its ends', () => {
  const folder = 'pages/music/views/settings/';
  const markup = readdirSync(folder).map((file) => readFileSync(folder + file, 'utf8'));
  document.body.innerHTML = `<div id="view-settings">${markup.join('')}</div>`;
  setUpSettingControls();
  const rows = [...document.querySelectorAll('.has-slider')];
  const hints = rows.map((row) => row.querySelector('.setting-hints :nth-child(2)')?.textContent ?? '');
  addMissingTicks();
  expect(
    rows.flatMap((row, index) => (row.textContent.includes(hints[index] ?? '') ? [] : hints[index])),
  ).toEqual([]);
});
