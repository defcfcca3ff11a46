/** Singers touch nothing for minutes: the screen stays on while the view is open and music plays. */

import { state } from '../../shell/state';

let screenLockAsking = false;

export function syncWakeLock(): void {
  const isWanted = state.isPlaying && state.isTvKaraokeOpen && !document.hidden;
  const { screenLock } = state;
  if (!isWanted) {
    state.screenLock = null;
    screenLock?.release().catch(() => {});
  } else if (!screenLock && !screenLockAsking && 'wakeLock' in navigator) {
    void askForLock();
  }
}

async function askForLock(): Promise<void> {
  screenLockAsking = true;
  const lock = await navigator.wakeLock.request('screen').catch(() => null);
  screenLockAsking = false;
  if (!lock) return;
  state.screenLock = lock;
  lock.addEventListener('release', () => {
    if (state.screenLock === lock) state.screenLock = null;
  });
  // The view may have closed while the system made up its mind.
  syncWakeLock();
}
