// @vitest-environment happy-dom

import { beforeEach, expect, test, vi } from 'vitest';
import { follow, get, rereadSettings, set } from '../storage/settings';
import { askBefore, setUpSettingControls } from './controls';

const at = <Part extends HTMLElement = HTMLElement>(selector: string) =>
  document.querySelector(selector) as Part;
const lit = (selector: string) => document.querySelectorAll(`${selector}.active`).length;

function open(markup: string): void {
  document.body.innerHTML = markup;
  setUpSettingControls();
}

beforeEach(() => {
  vi.restoreAllMocks();
  localStorage.clear();
  rereadSettings(['plovik_glass_blur']);
});

test('all switches of a setting turn together, also when another device turned it', () => {
  open('<button data-setting="barWave"></button><button data-setting="barWave"></button>');
  expect(lit('button')).toBe(2);
  at('button').click();
  expect([lit('button'), localStorage.getItem('plovik_bar_wave')]).toEqual([0, '0']);
  localStorage.setItem('plovik_bar_wave', '1');
  rereadSettings(['plovik_bar_wave']);
  expect(lit('button')).toBe(2);
});

test('a slider has its ends and its mark from the table, and a reset leads back there', () => {
  open(`<input type="range" data-setting="glassBlur" /><output data-setting="glassBlur" data-unit="px"></output>
    <button data-reset="glassBlur"></button>`);
  const slider = at<HTMLInputElement>('input');
  expect([slider.min, slider.max, slider.defaultValue, slider.value]).toEqual(['4', '40', '16', '16']);
  slider.value = '30';
  slider.dispatchEvent(new Event('input'));
  expect([get('glassBlur'), at('output').textContent]).toEqual([30, '30px']);
  at('button').click();
  expect([slider.value, at('output').textContent, localStorage.length]).toEqual(['16', '16px', 0]);
});

test('a menu shows the usual choice for a value that it doesn’t know, and keeps that until a pick', () => {
  localStorage.setItem('plovik_icon_pack', 'retired');
  open(`<div id="pack-dropdown" class="m3-dropdown" data-setting="iconPack">
    <button id="pack-trigger" class="m3-dropdown-trigger"><span></span></button>
    <div id="pack-menu"><button data-value="material">Own</button><button data-value="sf">Thin</button></div>
  </div>`);
  const shown = () => [at('span').textContent, localStorage.getItem('plovik_icon_pack')];
  expect(shown()).toEqual(['Own', 'retired']);
  at('[data-value="sf"]').click();
  expect(shown()).toEqual(['Thin', 'sf']);
});

test('a choice that isn’t allowed changes nothing', () => {
  askBefore('themeMode', (mode) => mode !== 'auto');
  open(
    `<div data-setting="themeMode"><button data-value="auto"></button><button data-value="light"></button></div>`,
  );
  at('[data-value="auto"]').click();
  expect(get('themeMode')).toBe('dark');
  at('[data-value="light"]').click();
  expect([get('themeMode'), lit('[data-value="light"]')]).toEqual(['light', 1]);
});

test('a choice that finds no room is told to whoever made it, and holds all the same', () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const setItem = () => {
    throw new DOMException('full', 'QuotaExceededError');
  };
  vi.stubGlobal('localStorage', { getItem: () => null, setItem });
  const heard: number[] = [];
  follow('glassBlur', (pixels) => heard.push(pixels));
  expect(set('glassBlur', 20)).toBe(false);
  expect([get('glassBlur'), heard]).toEqual([20, [16, 20]]);
  vi.unstubAllGlobals();
  expect(set('glassBlur', 24)).toBe(true);
  expect(localStorage.getItem('plovik_glass_blur')).toBe('24');
});
