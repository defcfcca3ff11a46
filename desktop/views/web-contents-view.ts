import { session } from '../session';
import type { WebPreferences } from '../web-contents';
import { FrameContents } from './frame-contents';
import type { Placement, Rectangle, WindowBelow } from './placement';
import { SiteViewContents } from './site-view-contents';

/**
 * A page over a window's own. One of the application's is a frame inside that page, which shares its storage;
 * a partition's is a window of that partition's browser, kept above the place.
 */
export class WebContentsView {
  readonly webContents: FrameContents | SiteViewContents;
  private readonly placement: Placement = {
    window: undefined,
    bounds: { x: 0, y: 0, width: 0, height: 0 },
    isVisible: true,
  };

  constructor({ webPreferences = {} }: { webPreferences?: WebPreferences } = {}) {
    const { partition, focusOnNavigation = true } = webPreferences;
    this.webContents = partition
      ? new SiteViewContents(session.fromPartition(partition), this.placement)
      : new FrameContents(this.placement);
    this.webContents.focusOnNavigation = focusOnNavigation;
  }

  getBounds = (): Rectangle => ({ ...this.placement.bounds });
  getVisible = (): boolean => this.placement.isVisible;

  setBounds(bounds: Rectangle): void {
    if (!Object.values(bounds).every(Number.isInteger)) throw new TypeError('Bounds are whole numbers.');
    this.placement.bounds = { ...bounds };
    this.place();
  }

  setVisible(isVisible: boolean): void {
    this.placement.isVisible = isVisible;
    this.place();
  }

  setBackgroundColor(): void {}

  lieOver(window: WindowBelow | undefined): void {
    this.placement.window = window;
    this.place();
  }

  place(): void {
    this.webContents.draw();
  }

  raise(): void {
    if (this.webContents instanceof SiteViewContents) this.webContents.raise();
  }
}
