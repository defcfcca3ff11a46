/** The buttons that macOS lays over the window's corner. They show with the title bar that lies there. */

import { handle } from '../bridge/handle';
import { mainWindow } from './main-window';

let isPageBarShown = true;
let isFilmBarShown = false;

export function setUpWindowButtons(): void {
  handle('set-window-buttons-visible', (isShown) => {
    isPageBarShown = isShown;
    draw();
  });
}

/** The film title bar lies over the page's own. */
export function followFilmBar(isShown: boolean): void {
  isFilmBarShown = isShown;
  draw();
}

function draw(): void {
  if (process.platform === 'darwin')
    mainWindow()?.setWindowButtonVisibility(isFilmBarShown || isPageBarShown);
}
