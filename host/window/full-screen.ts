import type { BrowserWindow } from 'electron';

/**
 * Acts once the window has left full screen. macOS takes a second for that, ignores a new size meanwhile,
 * and leaves a black screen behind a window that was hidden too early.
 */
export function afterFullScreen(window: BrowserWindow, act: () => void): void {
  const waits = process.platform === 'darwin' && window.isFullScreen();
  if (waits) window.once('leave-full-screen', act);
  if (window.isFullScreen()) window.setFullScreen(false);
  if (!waits) act();
}

export function hideWindow(window: BrowserWindow): void {
  if (process.platform === 'darwin') afterFullScreen(window, () => window.hide());
  else window.hide();
}
