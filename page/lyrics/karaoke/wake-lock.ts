/** Singers touch nothing for minutes: the screen stays on while the view is open and music plays. */

import { state } from '../../shell/state';

let screenLock: WakeLockSentinel | null = null;
let screenLockAsking = false;

export function syncWakeLock(): void {
  const isWanted = state.isPlaying && state.isTvKaraokeOpen && !document.hidden;
  if (!isWanted) {
    screenLock?.release().catch(() => {});
    screenLock = null;
  } else if (!screenLock && !screenLockAsking && 'wakeLock' in navigator) {
    void askForLock();
  }
}

async function askForLock(): Promise<void> {
  screenLockAsking = true;
  const lock = await navigator.wakeLock.request('screen').catch(() => null);
  screenLockAsking = false;
  if (!lock) return;
  screenLock = lock;
  lock.addEventListener('release', () => {
    if (screenLock === lock) screenLock = null;
  });
  // The view may have closed while the system made up its mind.
  syncWakeLock();
}
