// @vitest-environment happy-dom

import { beforeEach, expect, test, vi } from 'vitest';
import { leavePage, switchView } from '../../shell/layout/views';
import { state } from '../../shell/state';
import { setUpBarVisualizer } from './bar-visualizer';
import { setUpEffectSwitches } from './effect-switches';
import { applyGlass } from './glass';
import { currentUiAlpha, setUiAlpha } from './opacity';
import { setUpPageSwitches } from './page-switches';
import { wireSettingDropdown } from './setting-dropdown';

vi.mock('../../shell/layout/views');
vi.mock('../../shell/layout/rail');

const press = (selector: string) => document.querySelector<HTMLElement>(selector)?.click();

beforeEach(() => {
  vi.clearAllMocks();
  localStorage.clear();
  document.body.innerHTML = `<output id="val-glass-blur"></output><output id="val-bar-viz-opacity"></output>
    <input id="slider-ui-alpha" type="range" /><div id="toast-container"></div>
    <button class="effect-switch-btn" data-adv="glass_blur"></button>
    <button id="pack-trigger"><span></span></button>
    <div id="pack-menu"><button data-value="own">Own</button><button data-value="thin">Thin</button></div>
    <button id="btn-show-local"></button>
    <button class="effect-switch-btn" data-adv="albums"></button>
    <button class="effect-switch-btn" data-adv="albums"></button>`;
});

test.each([
  ['2', '4px', '5%'],
  ['99', '40px', '85%'],
  ['0', '16px', '22%'],
  ['much', '16px', '22%'],
])('a stored %s is a glass of %s and a spectrum at %s', (stored, ...shown) => {
  for (const key of ['plovik_glass_blur', 'plovik_bar_viz_opacity']) localStorage.setItem(key, stored);
  applyGlass();
  setUpBarVisualizer();
  expect([...document.querySelectorAll('output')].map(({ textContent }) => textContent)).toEqual(shown);
});

test('hiding the tab of the open page leads home', () => {
  state.currentView = 'local';
  setUpPageSwitches();
  expect(switchView).not.toHaveBeenCalled();
  press('#btn-show-local');
  expect(switchView).toHaveBeenCalledWith('discover');
});

test('switching albums off leaves an open album, and shows on every switch for it', () => {
  state.currentView = 'album';
  setUpEffectSwitches();
  expect(document.querySelectorAll('[data-adv].active')).toHaveLength(2);
  press('[data-adv="albums"]');
  expect(document.querySelectorAll('[data-adv].active')).toHaveLength(0);
  expect(leavePage).toHaveBeenCalledOnce();
});

test.each([
  [100, 60],
  [80, 80],
])('glass over an interface at %i percent leaves it at %i, also when it goes again', (before, after) => {
  setUiAlpha(before);
  setUpEffectSwitches();
  press('[data-adv="glass_blur"]');
  expect(currentUiAlpha()).toBe(after);
  press('[data-adv="glass_blur"]');
  expect(currentUiAlpha()).toBe(after);
});

test('a dropdown shows its fallback for a value that it doesn’t know, and keeps that until a pick', () => {
  const shown = () => [document.querySelector('#pack-trigger')?.textContent, localStorage.getItem('pack')];
  localStorage.setItem('pack', 'retired');
  wireSettingDropdown({ name: 'pack', key: 'pack', fallback: 'own' });
  expect(shown()).toEqual(['Own', 'retired']);
  press('[data-value="thin"]');
  expect(shown()).toEqual(['Thin', 'thin']);
});
