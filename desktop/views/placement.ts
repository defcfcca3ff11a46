import type { EventEmitter } from 'node:events';
import type { Keyboard } from '../keyboard';

export interface Rectangle {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** The window that a view lies over, as far as views need it. */
export interface WindowBelow extends EventEmitter {
  readonly webContents: unknown;
  readonly hasOutsideBar: boolean;
  readonly keyboard: Keyboard;
  getBounds(): Rectangle;
  getContentBounds(): Rectangle;
  /** A view's page has gone to full screen, or left it by itself. */
  fill(isFilled: boolean): void;
  isVisible(): boolean;
  isMinimized(): boolean;
}

/** Where a view is wanted: over which window, and where in it. */
export interface Placement {
  window: WindowBelow | undefined;
  bounds: Rectangle;
  isVisible: boolean;
}

/** A hidden view can't take the keyboard. */
export function keyboardAt({ window, isVisible }: Placement): Keyboard | undefined {
  return isVisible ? window?.keyboard : undefined;
}
