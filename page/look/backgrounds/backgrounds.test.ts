// @vitest-environment happy-dom

import { beforeEach, expect, test } from 'vitest';
import { set } from '../../shell/storage/settings';
import { currentUiAlpha, followMode, setUiAlpha } from '../settings/opacity';
import { onBackgroundChanged } from './lowered-opacity';
import { applyMeshCfg } from './mesh-layout';

beforeEach(() => {
  localStorage.clear();
  followMode('dark');
  document.body.innerHTML = '<input id="slider-ui-alpha" type="range" min="20" max="100" />';
});

const add = () => onBackgroundChanged('custom', true);
const remove = () => onBackgroundChanged('custom', false);
const light = () => followMode('light');
const dark = () => followMode('dark');

test.each([
  ['comes back when the background goes', 80, [add, remove], 80],
  ['is remembered through a second background', 80, [add, add, remove], 80],
  ['is left alone where it is low', 40, [add, remove], 40],
  ['stays where the listener moved it', 80, [add, () => setUiAlpha(65), remove], 65],
  ['stays low when another background goes', 80, [add, () => onBackgroundChanged('cover', false)], 50],
  ['comes back when the page was light in between', 20, [light, add, dark, remove], 20],
  ['comes back when the background went while the page was light', 80, [add, light, remove, dark], 80],
  ['comes back after a second background on a light page', 80, [add, light, add, dark, remove], 80],
  ['is left alone where the listener said so', 80, [() => set('backgroundsShow', false), add], 80],
])('the interface’s opacity %s', (_, before, steps, after) => {
  setUiAlpha(before);
  for (const step of steps) step();
  expect(currentUiAlpha()).toBe(after);
});

test.each([
  ['not JSON', '20% 0% 85% 5% 0s 0px'],
  ['{"p1":{"x":1,"y":2},"speed":50}', '20% 0% 85% 5% 0s 0px'],
  ['{"p1":{"x":"left","y":7.5},"p2":{"x":0},"speed":100}', '20% 7.5% 0% 5% 5.7s 0px'],
  ['{"p1":{"x":-5,"y":140},"p2":{},"speed":-3,"blur":90}', '0% 100% 85% 5% 0s 60px'],
])('the colour spots stored as %s', (stored, variables) => {
  localStorage.setItem('plovik_mesh_cfg', stored);
  applyMeshCfg();
  const read = (name: string) => document.documentElement.style.getPropertyValue(`--mesh-${name}`);
  expect(['p1x', 'p1y', 'p2x', 'p2y', 'speed', 'blur'].map(read).join(' ')).toBe(variables);
});
