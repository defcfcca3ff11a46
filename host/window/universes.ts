import { handle } from '../bridge/handle';
import { isFirstRun } from '../start/first-run';
import { log } from '../system/logger';
import { loadPage, mainWindow } from './main-window';
import { isPage } from './pages';

const universes = ['home', 'music', 'film', 'browser'] as const;
export type Universe = (typeof universes)[number];

/** The pages switch the window between the universes. */
export function setUpUniverses(): void {
  handle('selvo-open', (where) => {
    const universe = universes.find((name) => name === where);
    if (universe) showUniverse(universe);
  });
}

export function showUniverse(where: Universe): void {
  const window = mainWindow();
  if (!window) return;
  if (where === 'home') {
    // Asked for, the chooser waits for a choice instead of following the saved one.
    loadPage('chooser', { choose: '1' });
  } else if (where === 'music') {
    const page = isFirstRun() ? 'welcome' : 'index';
    if (!isPage(window.webContents.getURL(), page)) loadPage(page);
  } else {
    // The pages say so themselves; they know the same addresses.
    log('INFO', `universe ${where} is not set up`);
  }
}
