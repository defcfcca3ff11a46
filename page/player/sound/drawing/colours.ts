/** The look's colours for what is drawn on canvases, which can't ask the style engine at every frame. */

import { wakeRenderLoop } from '../render-loop';

export const colours = {
  /** What is on, or plays. */
  primary: '#6750a4',
  ink: '#e6e0e9',
};

/** After every change of the look; what stands still is drawn once more. */
export function refreshCachedThemeColors(): void {
  const style = getComputedStyle(document.documentElement);
  const read = (name: string, usual: string) => style.getPropertyValue(name).trim() || usual;
  colours.primary = read('--md-sys-color-primary-solid', colours.primary);
  colours.ink = read('--md-sys-color-on-surface-solid', colours.ink);
  wakeRenderLoop();
}
