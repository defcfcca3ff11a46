/** The interface's font. */

import { byId } from '../shell/elements';
import { readFont, state } from '../shell/state';
import { whenReloaded } from '../shell/storage/reload';
import { markChosen } from './settings/choice';

const KEY = 'plovik_font';

export const SF_FONT_STACK =
  '-apple-system, BlinkMacSystemFont, "SF Pro Display", "SF Pro Text", "Helvetica Neue", sans-serif';

/** "google" is the style sheet's own font. */
const FAMILIES: Record<string, string> = {
  google: '',
  sf: SF_FONT_STACK,
  system: 'system-ui, -apple-system, "Segoe UI", Roboto, sans-serif',
};

export function applyFont(font = readFont()): void {
  state.appFont = font;
  // An empty value takes the variable away.
  document.documentElement.style.setProperty('--font-family', FAMILIES[font] ?? '');
  for (const name of Object.keys(FAMILIES)) {
    const button = byId(`btn-font-${name}`);
    if (button) markChosen(button, name === font);
  }
}

export function setUpFont(): void {
  for (const name of Object.keys(FAMILIES)) {
    byId(`btn-font-${name}`)?.addEventListener('click', () => {
      localStorage.setItem(KEY, name);
      applyFont(name);
    });
  }
  whenReloaded([KEY], applyFont);
}
