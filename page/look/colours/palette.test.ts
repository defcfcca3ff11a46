import { expect, test } from 'vitest';
import { computeButtonColors } from './button-colours';
import { type PaletteRequest, palette } from './palette';
import { siteVars } from './site-vars';

const violet = { accent: '#8b5cf6' };

test.each<[PaletteRequest, Record<string, string>]>([
  [
    violet,
    {
      primary: '#9f7bf4',
      'on-primary': '#291a4d',
      'primary-container': 'rgba(159, 123, 244, 0.18)',
      'secondary-container': '#353041',
      background: '#111113',
      'surface-container-highest': '#323036',
    },
  ],
  [
    { ...violet, mode: 'light' },
    { primary: '#4514b8', background: '#fcfcfd', tertiary: '#655095' },
  ],
  [{ ...violet, mode: 'light', brightness: 0 }, { background: '#dddce0' }],
  [
    { ...violet, mode: 'light', brightness: 100 },
    { background: '#ffffff', 'surface-dim': '#fcfcfd' },
  ],
  [
    { ...violet, brightness: 0 },
    { background: '#000000', 'surface-bright': '#000000' },
  ],
  [
    { ...violet, intensity: 7 },
    { primary: '#FFFFFF', background: '#121212', 'primary-container': '#3d3d3d' },
  ],
  [
    { ...violet, intensity: 7, mode: 'light' },
    { primary: '#111111', background: '#f5f3ef' },
  ],
  [{ accent: '#F5B83D' }, { primary: '#f4cc7b' }],
  // A grey accent still tints the surfaces when it is asked to.
  [{ accent: '#808080', intensityBg: true }, { background: '#210303' }],
  [{ accent: '#abc' }, palette({ accent: '#aabbcc' }).tokens],
  [{ accent: 'red', intensity: Number.NaN, style: 'toString' }, palette({ accent: '#6750A4' }).tokens],
])('%j is painted in its colours', (request, tokens) => {
  expect(palette(request).tokens).toMatchObject(tokens);
});

test('the look loses its colour below an intensity of 8', () => {
  expect([7, 8].map((intensity) => palette({ intensity }).mono)).toEqual([true, false]);
});

test('a style moves the second accent, which else stands 40 degrees off', () => {
  expect(palette(violet)).toMatchObject({ accent: '#7b47f5', accent2: '#f15af6', hue: 258 });
  expect(palette({ ...violet, style: 'expressive' }).accent2).toBe('#f65ac8');
});

test('the film website gets the same colours under its own names', () => {
  expect(siteVars(palette(violet))).toMatchObject({
    '--bg': '#111113',
    '--accent': '#7b47f5',
    '--accent-ink': '#FFFFFF',
    '--glow': 'rgb(123 71 245 / 0.45)',
    '--line': '#323036',
  });
  expect(siteVars(palette({ accent: '#eab308' }))['--accent-ink']).toBe(
    palette({ accent: '#eab308' }).tokens['on-primary'],
  );
});

test.each([
  ['#f4cc7b', 'dark', { background: '#e29d12', text: '#1B1B1F', hover: '#eda921' }],
  ['#9f7bf4', 'dark', { background: '#9f7bf4', text: '#1B1B1F', hover: '#b092f6' }],
  ['#4514b8', 'light', { background: '#4514b8', text: '#FFFFFF', hover: '#3d12a1' }],
] as const)('a main button of %s on %s', (primary, mode, colours) => {
  expect(computeButtonColors(primary, mode)).toEqual(colours);
});
