import type { EventEmitter } from 'node:events';

/** One page's loss of the focus and another's gain arrive apart, on a busy machine far apart. */
const BETWEEN_PAGES_MS = 1000;

interface Page extends EventEmitter {
  press(letter: string): void;
}

let active: Keyboard | undefined;

/**
 * Whether a window is the one in use, and which of its pages has the keyboard: its own, or a view's. The views of
 * outside sites have windows in truth, so the browsers' word alone wouldn't do.
 */
export class Keyboard {
  private holder: Page;
  private leaving: NodeJS.Timeout | undefined;

  constructor(
    private readonly window: EventEmitter,
    private readonly own: Page,
  ) {
    this.holder = own;
  }

  static get page(): Page | undefined {
    return active?.holder;
  }

  get isActive(): boolean {
    return active === this;
  }

  isWith(page: Page): boolean {
    return this.isActive && this.holder === page;
  }

  /** The window comes to the front. Only macOS leaves the keyboard with the page that had it. */
  activate(): void {
    clearTimeout(this.leaving);
    if (this.isActive) return;
    active?.leave();
    active = this;
    if (process.platform !== 'darwin') this.holder = this.own;
    this.holder.emit('focus');
    this.window.emit('focus');
  }

  /** In a window that isn't in use, the page gets it later. */
  giveTo(page: Page): void {
    clearTimeout(this.leaving);
    const { holder } = this;
    this.holder = page;
    if (!this.isActive || holder === page) return;
    holder.emit('blur');
    page.emit('focus');
  }

  leave(): void {
    clearTimeout(this.leaving);
    if (!this.isActive) return;
    active = undefined;
    this.holder.emit('blur');
    this.window.emit('blur');
  }

  /** Unless another page of this window turns out to have the focus. */
  leaveSoon(): void {
    clearTimeout(this.leaving);
    this.leaving = setTimeout(() => this.leave(), BETWEEN_PAGES_MS).unref();
  }
}
