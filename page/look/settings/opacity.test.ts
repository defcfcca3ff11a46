// @vitest-environment happy-dom

import { expect, test } from 'vitest';
import { ProfileStorage } from '../../shell/storage/profiles';
import { guardStorage, refuseWrites } from '../../shell/storage/storage-guard';
import { applyUiOpacity, followMode } from './opacity';

test('on a full disk, a page that turns dark still knows how much it let through before it was light', () => {
  const device = localStorage;
  Object.defineProperty(window, 'localStorage', { value: new ProfileStorage(device, 'default') });
  localStorage.setItem('plovik_ui_alpha', '60');
  applyUiOpacity();
  followMode('dark');
  followMode('light');
  const light = { ...device };

  guardStorage();
  refuseWrites(true);
  followMode('dark');
  refuseWrites(false);
  expect({ ...device }).toEqual(light);
  followMode('light');
  followMode('dark');
  expect(localStorage.getItem('plovik_ui_alpha')).toBe('60');
});
