import { expect, test } from 'vitest';
import { computeButtonColors } from './button-colours';
import { contrastOf, hslToHex, mixHex } from './colour';
import { type PaletteRequest, palette, STYLES } from './palette';
import { makeReadable } from './readable';

const range = (from: number, to: number, step: number) =>
  Array.from({ length: Math.floor((to - from) / step) + 1 }, (_, index) => from + index * step);

const accentsOf = (hue: number) => [hslToHex(hue, 100, 50), hslToHex(hue, 60, 20), hslToHex(hue, 15, 85)];

/** Every mode with few and many colours, from the darkest to the brightest surfaces. */
const requests: PaletteRequest[] = ['light', 'dark'].flatMap((mode) =>
  [0, 8, 55, 100].flatMap((intensity) =>
    [0, 50, 75, 100].flatMap((brightness) =>
      Object.keys(STYLES).map((style, index) => ({
        mode,
        intensity,
        brightness,
        style,
        intensityBg: index % 2 === 1,
      })),
    ),
  ),
);

/** The least contrast of all texts with what they stand on, and where it is. */
function worstText(request: PaletteRequest, behind?: string): [contrast: number, where: string] {
  const colours = palette(request);
  const { tokens, primaryText, faint } = makeReadable(colours, behind);
  const button = computeButtonColors(tokens.primary, colours.mode, colours.mono);
  const ink = tokens['on-surface'];
  const quiet = tokens['on-surface-variant'];
  const found: [number, string][] = [
    [contrastOf(button.text, button.background), 'button'],
    [contrastOf(button.text, button.hover), 'button under the pointer'],
    [contrastOf(tokens['on-primary'], tokens.primary), 'on the accent'],
  ];
  const plates = [tokens.background, tokens['surface-container'], tokens['surface-container-high']];
  if (behind) plates.push(behind);
  for (const plate of plates) {
    found.push([contrastOf(primaryText, plate), `accent on ${plate}`]);
    found.push([contrastOf(tokens.error, plate), `error on ${plate}`]);
    for (const ground of [plate, mixHex(plate, ink, 0.09)]) {
      found.push([contrastOf(ink, ground), `text on ${ground}`]);
      found.push([contrastOf(quiet, ground), `quiet text on ${ground}`]);
      found.push([contrastOf(mixHex(ground, quiet, faint / 100), ground), `faint text on ${ground}`]);
    }
  }
  return found.reduce((worst, one) => (one[0] < worst[0] ? one : worst));
}

test.each(range(0, 330, 30))('every text reads in every colour that can be chosen with the hue %i', (hue) => {
  const failures = accentsOf(hue).flatMap((accent) =>
    requests.flatMap((request) => {
      const [contrast, where] = worstText({ ...request, accent });
      return contrast < 4.5 ? [{ accent, ...request, contrast, where }] : [];
    }),
  );
  expect(failures.slice(0, 3)).toEqual([]);
});

test('texts give way to a picture behind the page', () => {
  const dark = { accent: '#3fbecc', intensity: 60 };
  expect(worstText(dark, '#4a4a4a')[0]).toBeGreaterThanOrEqual(4.5);
  expect(worstText({ ...dark, mode: 'light' }, '#b4b4b4')[0]).toBeGreaterThanOrEqual(4.5);
});

test('a palette that reads well stays as it is', () => {
  for (const mode of ['light', 'dark']) {
    const colours = palette({ accent: '#8b5cf6', mode });
    expect(makeReadable(colours).tokens).toEqual(colours.tokens);
  }
});

test('amber on a light page darkens as text, and stays amber as a fill', () => {
  const colours = palette({ accent: '#F5B83D', mode: 'light' });
  const { tokens, primaryText } = makeReadable(colours);
  expect(tokens.primary).toBe(colours.tokens.primary);
  expect(primaryText).not.toBe(tokens.primary);
});
