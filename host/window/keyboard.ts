import type { BrowserWindow, WebContents } from 'electron';
import { mainWindow } from './main-window';

/** The page that has the keyboard, or gets it when the window is turned to again. */
let holder: WebContents | undefined;
/** The page that lies on top. */
let top: WebContents | undefined;
let isTurnedTo = false;

/**
 * On Windows and Linux Electron gives the keyboard to the window's own page whenever the window is turned to, also
 * under a site.
 */
export function followKeyboard(window: BrowserWindow): void {
  letTakeKeyboard(window.webContents);
  giveKeyboardTo(window.webContents);
  isTurnedTo = window.isFocused();
  window.on('blur', () => {
    isTurnedTo = false;
  });
  window.on('focus', () => {
    isTurnedTo = true;
    giveBack();
  });
  // The button for that is on the page under a site, which would keep the keyboard.
  const leave = () => {
    holder = top;
  };
  window.on('minimize', leave);
  window.on('hide', leave);
}

/** For a page that a person can turn to, by a press on it. */
export function letTakeKeyboard(page: WebContents): void {
  page.on('focus', () => {
    if (isTurnedTo) holder = page;
  });
  // A press on the title bar above it may have brought the new document.
  page.on('dom-ready', () => holder === page && giveBack());
}

export function giveKeyboardTo(page: WebContents): void {
  top = page;
  holder = page;
  giveBack();
}

/** `focus` would raise the window over whatever one has turned to meanwhile. */
function giveBack(): void {
  if (!holder || holder.isDestroyed() || holder.isFocused()) return;
  if (mainWindow()?.isFocused()) holder.focus();
}
