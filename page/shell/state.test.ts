// @vitest-environment happy-dom

import { beforeEach, expect, test } from 'vitest';
import { createState, type State, state } from './state';

beforeEach(() => localStorage.clear());

test.each<[stored: Record<string, string>, expected: Partial<State>]>([
  [{}, { volume: 0.85, themeMode: 'dark', repeatMode: 'off', platform: 'youtube' }],
  [{ plovik_volume: '1.7' }, { volume: 1 }],
  [{ plovik_volume: 'loud' }, { volume: 0.85 }],
  [{ plovik_repeat: 'all' }, { repeatMode: 'all', isRepeat: false }],
  [{ plovik_repeat: '1' }, { repeatMode: 'one', isRepeat: true }],
  [{ plovik_repeat: 'one' }, { repeatMode: 'off', isRepeat: false }],
  [
    { varnoli_favorites: '{"a":1}', varnoli_history: '[{' },
    { favorites: [], history: [] },
  ],
])('%j is read leniently', (stored, expected) => {
  for (const [key, value] of Object.entries(stored)) localStorage.setItem(key, value);
  expect(createState()).toMatchObject(expected);
});

test('only the glow and the spinning record survive a restart', () => {
  localStorage.setItem('varnoli_vfx', '{"particles":true,"vinylSpin":true,"ambientGlow":false}');
  createState();
  expect(state.vfx).toMatchObject({ particles: false, vinylSpin: true, ambientGlow: false });
});
