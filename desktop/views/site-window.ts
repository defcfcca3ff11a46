import type { Engine } from '../engine';
import type { Placement } from './web-contents-view';

/** Room for the bar that the desktop puts on the window, which would else cover the buttons above the view. */
const USUAL_BAR = 24;

/** Keeps a partition's window above its view's place; minimised, it counts as hidden. */
export class SiteWindow {
  private applied = '';
  private lastTurn: Promise<unknown> = Promise.resolve();

  constructor(
    private readonly started: Promise<Engine>,
    private readonly placement: Placement,
  ) {}

  get isShown(): boolean {
    const { window, bounds, isVisible } = this.placement;
    return Boolean(
      isVisible && bounds.width && bounds.height && window?.isVisible() && !window.isMinimized(),
    );
  }

  place(): void {
    this.inTurn(async ({ devtools, page }) => {
      const { window, bounds } = this.placement;
      const { x = 0, y = 0 } = window?.getContentBounds() ?? {};
      const bar = window?.hasOutsideBar ? USUAL_BAR : 0;
      const area = {
        left: x + bounds.x,
        top: y + bounds.y + bar,
        width: bounds.width,
        height: bounds.height - bar,
      };
      // The browser takes a place and a state only one after the other.
      const steps = this.isShown ? [{ windowState: 'normal' }, area] : [{ windowState: 'minimized' }];
      if (JSON.stringify(steps) === this.applied) return;
      const now = await devtools.send('Browser.getWindowForTarget', { targetId: page.targetId });
      const isFullScreen = (now.bounds as { windowState: string }).windowState === 'fullscreen';
      // A film in full screen stays there until it is hidden.
      if (isFullScreen && this.isShown) return;
      this.applied = JSON.stringify(steps);
      for (const step of isFullScreen ? [{ windowState: 'normal' }, ...steps] : steps) {
        await devtools.send('Browser.setWindowBounds', { windowId: now.windowId, bounds: step });
      }
    });
  }

  raise(): void {
    this.inTurn(async (engine) => this.isShown && (await engine.send('Page.bringToFront')));
  }

  private inTurn(work: (engine: Engine) => Promise<unknown>): void {
    this.lastTurn = this.lastTurn.then(async () => work(await this.started)).catch(() => {});
  }
}
