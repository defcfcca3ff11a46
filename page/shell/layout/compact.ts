/** The window as small as the mini player shows the title bar and the player bar alone. */

import { byId } from '../elements';
import { isBooting } from '../start/boot';
import { get } from '../storage/settings';

const COMPACT_WIDTH = 520;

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
  const isMini = await window.hostAPI?.toggleMiniWindow();
  if (isMini && get('miniLyrics')) {
    await window.hostAPI?.setMiniLyrics(true).catch(() => false);
  }
}

export function setUpCompactLayout(): void {
  checkCompactLayout();
  window.addEventListener('resize', checkCompactLayout);
  byId('btn-mini-player')?.addEventListener('click', () => void toggleMiniWindow());
}
