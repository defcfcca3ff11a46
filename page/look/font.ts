/** The interface's font. */

import { follow } from '../shell/storage/settings';

export const SF_FONT_STACK =
  '-apple-system, BlinkMacSystemFont, "SF Pro Display", "SF Pro Text", "Helvetica Neue", sans-serif';

/** "google" is the style sheet's own font. */
const FAMILIES = {
  google: '',
  sf: SF_FONT_STACK,
  system: 'system-ui, -apple-system, "Segoe UI", Roboto, sans-serif',
};

/** Before the first paint. */
export function applyFont(): void {
  // An empty value takes the variable away.
  follow('appFont', (font) => document.documentElement.style.setProperty('--font-family', FAMILIES[font]));
}
