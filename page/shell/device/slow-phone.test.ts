// @vitest-environment happy-dom

import { beforeEach, expect, test, vi } from 'vitest';
import { ProfileStorage } from '../storage/profiles';
import { guardStorage, refuseWrites } from '../storage/storage-guard';
import { applySlowPhone, PlovikSlowPhone } from './slow-phone';

const device = localStorage;

beforeEach(() => {
  vi.stubGlobal('localStorage', device);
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

test('on a full disk it can’t be left, and every setting from before it stays', () => {
  localStorage.setItem('plovik_font', 'sf');
  PlovikSlowPhone.setMode(true);
  const before = stored();
  vi.stubGlobal('localStorage', new ProfileStorage(device, 'default'));
  guardStorage();
  refuseWrites(true);
  PlovikSlowPhone.setMode(false);
  applySlowPhone();
  refuseWrites(false);
  expect({ ...device }).toEqual(before);
});

test('on a full storage it gives every setting back', () => {
  const own = { plovik_font: 'sf', plovik_fps_cap: '60', plovik_bar_wave: '1' };
  for (const [key, value] of Object.entries(own)) localStorage.setItem(key, value);
  PlovikSlowPhone.setMode(true);
  const room = JSON.stringify({ ...device }).length;
  const small = new ProfileStorage(device, 'default');
  vi.stubGlobal('localStorage', small);
  small.setItem = (key, value) => {
    if (JSON.stringify({ ...device, [key]: value }).length <= room) device.setItem(key, value);
  };
  PlovikSlowPhone.setMode(false);
  expect({ ...device }).toEqual({ ...own, plovik_slow_phone: '0' });
});

test.each(['default', 'kid42abc'])(
  'turned off in the profile %s, it leaves no light value in either',
  (last) => {
    const open = (profile: string) => {
      vi.stubGlobal('localStorage', new ProfileStorage(device, profile));
      applySlowPhone();
    };
    const own = { plovik_bar_wave: '1', plovik_fps_cap: '60', 'plovik_p:kid42abc:plovik_hq_enabled': '1' };
    for (const [key, value] of Object.entries(own)) device.setItem(key, value);
    open('default');
    PlovikSlowPhone.setMode(true);
    open('kid42abc');
    open(last);
    PlovikSlowPhone.setMode(false);
    expect(device.getItem('plovik_perf_mode')).toBeNull();

    open('default');
    open('kid42abc');
    expect({ ...device }).toEqual({ ...own, plovik_slow_phone: '0' });
  },
);
