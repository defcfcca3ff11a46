// @vitest-environment happy-dom

import { beforeEach, expect, test, vi } from 'vitest';
import { applySlowPhone, PlovikSlowPhone } from './slow-phone';

beforeEach(() => {
  localStorage.clear();
  vi.spyOn(location, 'reload').mockImplementation(() => {});
});

const stored = () => Object.fromEntries(Object.entries({ ...localStorage }).sort());

test('slow-phone mode gives back every setting it replaced, also those changed meanwhile', () => {
  const own = { plovik_bar_wave: '1', plovik_font: 'sf', plovik_fps_cap: '60' };
  for (const [key, value] of Object.entries(own)) localStorage.setItem(key, value);

  PlovikSlowPhone.setMode(true);
  expect(localStorage.getItem('plovik_hq_enabled')).toBe('0');
  localStorage.setItem('plovik_bar_wave', '1');
  applySlowPhone();
  expect(localStorage.getItem('plovik_bar_wave')).toBe('0');
  expect(document.documentElement.className).toBe('slow-phone');

  PlovikSlowPhone.setMode(false);
  expect(stored()).toEqual({ ...own, plovik_slow_phone: '0' });
});

test('turned off where nothing was replaced, it leaves the settings alone', () => {
  localStorage.setItem('plovik_fps_cap', '15');
  localStorage.setItem('plovik_slow_phone', '1');
  PlovikSlowPhone.setMode(false);
  expect(stored()).toEqual({ plovik_fps_cap: '15', plovik_slow_phone: '0' });
});
