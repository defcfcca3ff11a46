/** Puts a look onto the page's root, from where every part of the page takes its colours. */

import { keepGround } from '../shell/start/boot-cover';
import { computeButtonColors } from './colours/button-colours';
import { contrastOf } from './colours/colour';
import { DEFAULT_ACCENT } from './colours/music-look';
import type { ThemePalette } from './colours/palette';
import { makeReadable, READABLE } from './colours/readable';
import { siteVars } from './colours/site-vars';

/** The film website's own violet, which stands in for the default accent in the brand's places. */
const BRAND_VIOLET = { light: ['#4a00b3', '#fff8ea'], dark: ['#a043ff', '#0b001a'] } as const;

/** `accent` is the one that was chosen. `behind` is the ground where a picture lies behind the page. */
export function paintLook(colours: ThemePalette, accent: string, behind?: string): void {
  const { mode, mono } = colours;
  const { tokens, primaryText, faint, isPale } = makeReadable(colours, behind);
  for (const [name, colour] of Object.entries(tokens)) set(`--md-sys-color-${name}-solid`, colour);
  keepGround(tokens.background);
  set('--primary-text', primaryText);
  set('--faint', `${faint}%`);
  set('--pale', isPale ? '9%' : '0%');

  const button = computeButtonColors(tokens.primary, mode, mono);
  set('--btn-primary-bg', button.background);
  set('--btn-primary-fg', button.text);
  set('--btn-primary-hover', button.hover);

  const [brand, brandInk] = brandColours(colours, accent);
  set('--selvo-accent', brand);
  set('--selvo-accent-ink', brandInk);

  const { classList } = document.body;
  classList.toggle('theme-light', mode === 'light');
  classList.toggle('theme-dark', mode === 'dark');
  classList.toggle('intensity-zero', mono);
}

function set(name: string, value: string): void {
  document.documentElement.style.setProperty(name, value);
}

/** For the logo, the profile's avatar and the universe tabs. */
function brandColours(colours: ThemePalette, accent: string): readonly [accent: string, ink: string] {
  const vars = siteVars(colours);
  const around = surroundingStyle();
  const given = around?.getPropertyValue('--accent').trim();
  if (around && given) {
    return [given, around.getPropertyValue('--accent-ink').trim() || vars['--accent-ink']];
  }
  if (accent.toLowerCase() === DEFAULT_ACCENT && !colours.mono) return BRAND_VIOLET[colours.mode];
  const { '--accent': ground, '--accent-ink': ink } = vars;
  // On a middle tone only plain black or white stands out enough.
  return [ground, [ink, '#ffffff'].find((one) => contrastOf(one, ground) >= READABLE) ?? '#000000'];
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
