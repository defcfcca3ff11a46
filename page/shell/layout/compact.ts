/** The window as small as the mini player shows the title bar and the player bar alone. */

import { byId } from '../elements';
import { emit } from '../events';
import { isBooting } from '../start/boot';
import { get } from '../storage/settings';

const COMPACT_WIDTH = 520;

let isMiniWindow = false;

function checkCompactLayout(): void {
  if (isBooting()) {
    requestAnimationFrame(checkCompactLayout);
    return;
  }
  // At a small scale the same window holds more of the page's pixels.
  const width = window.innerWidth * Math.min(1, get('uiScale') / 100);
  document.body.classList.toggle('mini', width <= COMPACT_WIDTH);
}

/** Turns the window into the mini player, or back. */
export async function toggleMiniWindow(): Promise<void> {
  if (!isMiniWindow) emit('plovik:mini-opens');
  isMiniWindow = (await window.hostAPI?.toggleMiniWindow()) ?? false;
  if (isMiniWindow && get('miniLyrics')) {
    await window.hostAPI?.setMiniLyrics(true).catch(() => false);
  }
}

/** Makes room for the page: back from the mini player, or out of a window that was made as small by hand. */
export function leaveMiniWindow(): void {
  if (!document.body.classList.contains('mini')) return;
  // A double click on a link asks twice, before the window has its new size.
  document.body.classList.remove('mini');
  if (isMiniWindow) void toggleMiniWindow();
  else window.hostAPI?.maximizeWindow();
}

export function setUpCompactLayout(): void {
  checkCompactLayout();
  window.addEventListener('resize', checkCompactLayout);
  byId('btn-mini-player')?.addEventListener('click', () => void toggleMiniWindow());
}
