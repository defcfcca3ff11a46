// @vitest-environment happy-dom

import { beforeEach, expect, test } from 'vitest';
import { installProfiles, PlovikProfiles, takeOverStorage } from './profiles';

const device = window.localStorage;

beforeEach(() => {
  Object.defineProperty(window, 'localStorage', { value: device, configurable: true });
  device.clear();
});

function open(id: string) {
  device.setItem('plovik_profiles', JSON.stringify([{ id: 'default' }, { id: 'kid42abc', name: 'Ada' }]));
  device.setItem('plovik_profile', id);
  Object.defineProperty(window, 'localStorage', { value: device, configurable: true });
  installProfiles();
}

const seen = () => Array.from({ length: localStorage.length }, (_, index) => localStorage.key(index)).sort();

test('every profile has its own copy of a key, and all share the computer’s keys', () => {
  open('default');
  localStorage.setItem('plovik_font', 'sf');
  localStorage.setItem('plovik_fps_cap', '30');

  open('kid42abc');
  expect(localStorage.getItem('plovik_font')).toBeNull();
  expect(localStorage.getItem('plovik_fps_cap')).toBe('30');
  localStorage.setItem('plovik_font', 'system');
  expect(device.getItem('plovik_p:kid42abc:plovik_font')).toBe('system');
  expect(seen()).toEqual(['plovik_font', 'plovik_fps_cap', 'plovik_profile', 'plovik_profiles']);

  open('default');
  expect(localStorage.getItem('plovik_font')).toBe('sf');
  expect(seen()).toEqual(['plovik_font', 'plovik_fps_cap', 'plovik_profile', 'plovik_profiles']);
});

test('emptying one profile leaves the others and the computer’s keys', () => {
  open('default');
  localStorage.setItem('plovik_font', 'sf');
  open('kid42abc');
  localStorage.setItem('plovik_font', 'system');
  localStorage.clear();
  expect(seen()).toEqual(['plovik_profile', 'plovik_profiles']);
  expect(device.getItem('plovik_font')).toBe('sf');
});

test.each(['gone1234', 'no/such', ''])(
  'an open profile that is not in the list (%s) opens the first',
  (id) => {
    open(id);
    expect(PlovikProfiles.id).toBe('default');
    expect(PlovikProfiles.current().name).toBe('Me');
  },
);

test('an unreadable list of profiles still gives the first one', () => {
  device.setItem('plovik_profiles', '{');
  installProfiles();
  expect(PlovikProfiles.list().map(({ id }) => id)).toEqual(['default']);
});

test('once the storage is taken over, nobody else changes it', () => {
  open('kid42abc');
  localStorage.setItem('plovik_font', 'sf');
  const own = takeOverStorage();
  own.setItem('plovik_volume', '40');
  localStorage.setItem('plovik_volume', '90');
  localStorage.removeItem('plovik_font');
  localStorage.clear();
  expect([localStorage.getItem('plovik_font'), localStorage.getItem('plovik_volume')]).toEqual(['sf', '40']);
});
