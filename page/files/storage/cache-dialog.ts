/** The dialog that measures the caches and sweeps them out. */

import { closeModal, openModal } from '../../shell/dialogs';
import { byId } from '../../shell/elements';
import { on } from '../../shell/events';
import { state } from '../../shell/state';
import { get } from '../../shell/storage/settings';
import { showToast } from '../../shell/toasts';
import { Tm } from '../../shell/words';
import { CacheBar } from './cache-bar';
import { updateOfflineStorageUI } from './offline-library';

/** The card's looks, with how far the wave moves in a frame under each. */
const WAVE_SPEEDS = { resting: 0.06, cleaning: 0.2, finishing: 0, done: 0 };
type Look = keyof typeof WAVE_SPEEDS;

const CLEANING_MS = 1500;
const FINISHING_MS = 350;
const DONE_MS = 1200;

let cacheBars: CacheBar[] = [];
let cacheBusy = false;
let look: Look = 'resting';
let cacheRafId = 0;
let cachePhase = 0;
let cacheSpeed = WAVE_SPEEDS.resting;

const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));
const closeCacheModal = () => closeModal(byId('cache-modal'));

function openCacheModal(): void {
  if (cacheBusy) return;
  cacheBars = [new CacheBar('audio'), new CacheBar('web')];
  cacheSpeed = WAVE_SPEEDS.resting;
  showLook('resting');
  openModal(byId('cache-modal'));
  cacheFrame();
  void measure();
}

async function measure(): Promise<void> {
  const sizes = await window.hostAPI?.getCacheSize().catch((error) => {
    console.warn('The cache could not be measured:', error);
  });
  if (!cacheBusy) for (const bar of cacheBars) bar.show(sizes?.[bar.kind] ?? 0);
}

function showLook(next: Look): void {
  look = next;
  byId('cache-card')?.setAttribute('data-look', next);
  for (const id of ['btn-cancel-cache', 'btn-confirm-cache']) {
    byId(id)?.toggleAttribute('disabled', next !== 'resting');
  }
}

function cacheFrame(): void {
  cancelAnimationFrame(cacheRafId);
  if (!state.isWindowVisible || !byId('cache-modal')?.checkVisibility()) return;
  cacheSpeed += (WAVE_SPEEDS[look] - cacheSpeed) * 0.08;
  if (!get('reduceMotion')) cachePhase += cacheSpeed;
  for (const bar of cacheBars) bar.draw(cachePhase);
  cacheRafId = requestAnimationFrame(cacheFrame);
}

async function clearSelected(): Promise<void> {
  if (cacheBusy) return;
  cacheBusy = true;
  // The pressed button is about to be disabled, and would lose the focus.
  byId('cache-card')?.focus();
  showLook('cleaning');
  for (const bar of cacheBars) bar.drain(CLEANING_MS);
  const clearing = window.hostAPI?.clearCache().catch((error) => {
    console.warn('The cache could not be cleared:', error);
  });
  const [isCleared] = await Promise.all([clearing, wait(CLEANING_MS)]);
  void updateOfflineStorageUI();
  if (isCleared) await celebrate();
  cacheBusy = false;
  if (isCleared) return closeCacheModal();

  showLook('resting');
  byId('btn-cancel-cache')?.focus();
  showToast(Tm('Could not clear the cache'), 'error');
  await measure();
}

async function celebrate(): Promise<void> {
  showLook('finishing');
  await wait(FINISHING_MS);
  showLook('done');
  await wait(DONE_MS);
}

export function setUpCacheDialog(): void {
  byId('btn-open-clear-cache')?.addEventListener('click', openCacheModal);
  byId('btn-cancel-cache')?.addEventListener('click', closeCacheModal);
  byId('btn-confirm-cache')?.addEventListener('click', () => void clearSelected());
  on('plovik:window-shown', cacheFrame);
}
