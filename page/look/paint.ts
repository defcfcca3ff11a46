/** Puts a look onto the page's root, from where every part of the page takes its colours. */

import { coverGround } from './backgrounds/cover-background';
import { computeButtonColors } from './colours/button-colours';
import { DEFAULT_ACCENT } from './colours/music-look';
import { type PaletteRequest, palette, type ThemePalette } from './colours/palette';
import { makeReadable } from './colours/readable';
import { siteVars } from './colours/site-vars';
import type { CoverAnalysis } from './cover/cover-analysis';

/** The film website's own violet, which stands in for the default accent in the brand's places. */
const BRAND_VIOLET = { light: ['#4a00b3', '#fff8ea'], dark: ['#a043ff', '#0b001a'] } as const;

/** `areas` are those of the cover behind the page, where one is known. */
export function paintLook(request: PaletteRequest, areas?: CoverAnalysis['areas']): void {
  const colours = palette(request);
  const { mode, mono } = colours;
  const { tokens, faint } = makeReadable(colours, coverGround(colours.tokens.background, mode, areas));
  for (const [name, colour] of Object.entries(tokens)) set(`--md-sys-color-${name}-solid`, colour);
  set('--faint', `${faint}%`);

  const button = computeButtonColors(tokens.primary, mode, mono);
  set('--btn-primary-bg', button.background);
  set('--btn-primary-fg', button.text);
  set('--btn-primary-hover', button.hover);

  const [accent, ink] = brandColours(colours, request.accent);
  set('--selvo-accent', accent);
  set('--selvo-accent-ink', ink);

  const { classList } = document.body;
  classList.toggle('theme-light', mode === 'light');
  classList.toggle('theme-dark', mode === 'dark');
  classList.toggle('intensity-zero', mono);
}

function set(name: string, value: string): void {
  document.documentElement.style.setProperty(name, value);
}

/** For the logo, the profile's avatar and the universe tabs. */
function brandColours(colours: ThemePalette, accent = ''): readonly [accent: string, ink: string] {
  const vars = siteVars(colours);
  const around = surroundingStyle();
  const given = around?.getPropertyValue('--accent').trim();
  if (around && given) {
    return [given, around.getPropertyValue('--accent-ink').trim() || vars['--accent-ink']];
  }
  if (accent.toLowerCase() === DEFAULT_ACCENT && !colours.mono) return BRAND_VIOLET[colours.mode];
  return [vars['--accent'], vars['--accent-ink']];
}

/** The page can stand in a frame of the film website, whose accent it then shares. */
function surroundingStyle(): CSSStyleDeclaration | null {
  if (window.parent === window) return null;
  try {
    return getComputedStyle(window.parent.document.documentElement);
  } catch {
    return null;
  }
}
