// @vitest-environment happy-dom

import { beforeEach, expect, test } from 'vitest';
import { allowedLook, currentLook, isLookAllowed, LOOKS, writeLook } from './looks';

beforeEach(() => {
  // Rights come from accounts, and accounts from a server.
  globalThis.SELVO_DEV_SERVER = 'https://selvo.example';
  localStorage.clear();
});

const store = (values: Record<string, string>) => {
  for (const [key, value] of Object.entries(values)) localStorage.setItem(`plovik_theme_${key}`, value);
};
const look = (id: string) => LOOKS.find((entry) => entry.id === id) as (typeof LOOKS)[number];

test.each<[string | undefined, Record<string, string>]>([
  ['violet', {}],
  [undefined, { mode: 'auto' }],
  ['sobre', { intensity: '7', accent: '#123456' }],
  [undefined, { intensity: '8' }],
  ['blanc', { mode: 'light', intensity: '0' }],
  [undefined, { mode: 'light', intensity: '50' }],
  ['rouge', { accent: '#E5484D', intensity: '95' }],
  [undefined, { accent: '#E5484D', intensity: '89' }],
  ['violet', { intensity: 'much' }],
])('the look on show is %s for %j', (id, stored) => {
  store(stored);
  expect(currentLook()?.id).toBe(id);
});

test('a free account gets the free looks, and violet stores no accent', () => {
  store({ accent: '#e5484d', mode: 'light' });
  expect(writeLook(look('rose'))).toBe(false);
  expect(localStorage.getItem('plovik_theme_accent')).toBe('#e5484d');

  expect(writeLook(look('violet'))).toBe(true);
  expect(localStorage.getItem('plovik_theme_accent')).toBeNull();
  expect(currentLook()?.id).toBe('violet');

  localStorage.setItem('selvo:vip', '1');
  writeLook(look('rose'));
  expect(currentLook()?.id).toBe('rose');
});

test('a free account wears neither own colours nor those of a cover', () => {
  store({ accent: '#14b8a6', mode: 'auto' });
  localStorage.setItem('selvo_music_look_now', '{"accent":"#c81428","mode":"light"}');
  expect(allowedLook()).toMatchObject({ accent: '#8b5cf6', mode: 'dark' });
  localStorage.setItem('selvo:vip', '1');
  expect(allowedLook()).toMatchObject({ accent: '#c81428', mode: 'light' });
});

test('without accounts every look is open', () => {
  globalThis.SELVO_DEV_SERVER = undefined;
  expect(LOOKS.every(isLookAllowed)).toBe(true);
});
