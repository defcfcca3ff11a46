import type { EventEmitter } from 'node:events';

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
  getBounds(): Rectangle;
  getContentBounds(): Rectangle;
  isVisible(): boolean;
  isMinimized(): boolean;
}

/** Where a view is wanted: over which window, and where in it. */
export interface Placement {
  window: WindowBelow | undefined;
  bounds: Rectangle;
  isVisible: boolean;
}
