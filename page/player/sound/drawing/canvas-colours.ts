/** The look's colours for what is drawn on canvases, which can't ask the style engine at every frame. */

import { wakeRenderLoop } from '../render-loop';

export interface CanvasColours {
  /** What is on, or plays. */
  lit: string;
  ink: string;
}

let colours: CanvasColours | null = null;

export function canvasColours(): CanvasColours {
  if (!colours) {
    const style = getComputedStyle(document.documentElement);
    const read = (name: string) => style.getPropertyValue(`--md-sys-color-${name}-solid`).trim();
    colours = { lit: read('primary') || '#6750A4', ink: read('on-surface') || '#E6E0E9' };
  }
  return colours;
}

/** After every change of the look; what stands still is drawn once more. */
export function refreshCachedThemeColors(): void {
  colours = null;
  wakeRenderLoop();
}
