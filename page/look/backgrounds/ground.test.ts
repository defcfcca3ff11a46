// @vitest-environment happy-dom

import { expect, test, vi } from 'vitest';
import { contrastRatio, relLuminance } from '../colours/colour';
import { READABLE } from '../colours/readable';
import { setUiAlpha } from '../settings/opacity';
import { customBackgroundOnShow } from './custom-background';
import { layGround } from './ground';
import { WORST } from './picture-extremes';

vi.mock('./custom-background', () => ({ customBackgroundOnShow: vi.fn() }));

const STEPS = [20, 21, 35, 50, 80, 100];
const PLATES = { dark: '#101014', light: '#fdfbff' };

function groundsOver(picture: ReturnType<typeof customBackgroundOnShow>, mode: 'dark' | 'light') {
  document.body.innerHTML = '<input id="slider-ui-alpha" type="range" min="20" max="100" />';
  vi.mocked(customBackgroundOnShow).mockReturnValue(picture);
  return STEPS.map((step) => {
    setUiAlpha(step);
    const colour = layGround(PLATES[mode], mode) ?? PLATES[mode];
    const opacity = Number.parseFloat(document.documentElement.style.getPropertyValue('--ground-alpha'));
    return { colour, opacity };
  });
}

test.each([
  ['the plain plate', null],
  ['a picture that is dark anyway', { extremes: { light: '#303030', dark: '#000000' }, share: 1 }],
])('over %s the ground is as thick as the slider says', (_, picture) => {
  expect(groundsOver(picture, 'dark').map(({ opacity }) => Math.round(opacity))).toEqual(STEPS);
});

test.each([
  ['dark', 1],
  ['light', 0],
] as const)('over the worst picture every step of the slider shows, and %s pages read', (mode, ink) => {
  let before = 0;
  for (const { colour, opacity } of groundsOver({ extremes: WORST, share: 1 }, mode)) {
    expect(opacity).toBeGreaterThan(before);
    expect(contrastRatio(relLuminance(colour), ink)).toBeGreaterThan(READABLE);
    before = opacity;
  }
  expect(before).toBe(100);
});
