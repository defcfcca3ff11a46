/**
 * The host keeps a spare copy of the storage outside the engine's folder, for the day that the engine loses it. On a
 * full disk that day has come: the engine loses what it is given, so nothing more is taken until there is room.
 */

import type { DiskState } from '../../../shared/bridge/records';
import { belongsInCopy, isList, takePutBack } from '../../../shared/spare-copy';
import { showToast } from '../toasts';
import { I18N, Tm } from '../words';
import { followStorage } from './profiles';
import { refuseWrites } from './storage-guard';

const FIRST_MS = 3000;
const REST_MS = 60_000;
/** Where the engine may have lost something, the copy is all that lasts. */
const SHORT_REST_MS = 1000;
const READ_MS = 12_000;

let disk: DiskState = 'free';
let isDue = true;
let timer: number | undefined;

/** Comes after all that saves as the page goes: then the last copy is made. */
export function setUpSpareCopy(): void {
  const { hostAPI } = window;
  if (!hostAPI) return;
  tellPutBack();
  copyIn(FIRST_MS);
  followStorage((key, isGone) => {
    if (!belongsInCopy(key)) return;
    isDue = true;
    // With its lists a whole library has gone. It mustn't come back, and the copy before the newest has it too.
    if (isGone && isList(key)) queueMicrotask(() => void copy().then(copy));
    else copyIn(disk === 'free' ? REST_MS : SHORT_REST_MS);
  });
  window.addEventListener('beforeunload', () => void copyIfDue());
  hostAPI.onDiskState((state) => void followDisk(state));
  void hostAPI.getDiskState().then(followDisk);
}

function copyIn(ms: number): void {
  timer ??= window.setTimeout(() => requestIdleCallback(copyIfDue, { timeout: ms }), ms);
}

/** False where the newest changes are in no copy. */
async function copyIfDue(): Promise<boolean> {
  return !isDue || (await copy());
}

async function copy(): Promise<boolean> {
  clearTimeout(timer);
  timer = undefined;
  isDue = false;
  const isKept = await window.hostAPI?.keepLibrary().catch((error: unknown) => {
    console.warn('The spare copy could not be made:', error);
  });
  if (isKept) return true;
  isDue = true;
  copyIn(REST_MS);
  return false;
}

async function followDisk(state: DiskState): Promise<void> {
  const wasFull = disk === 'full';
  if (state === disk) return;
  disk = state;
  refuseWrites(state === 'full');
  const isKept = await copyIfDue();
  if (state === 'full') {
    const message = isKept
      ? Tm('The disk is full. Until there is room again, SELVO can save no changes.')
      : Tm(
          'The disk is full, and your latest changes are not saved. Free some space before you close SELVO.',
        );
    showToast(message, 'error', READ_MS);
  } else if (wasFull && isKept)
    showToast(Tm('There is room on the disk again. Changes are saved.'), 'success');
}

function tellPutBack(): void {
  const at = takePutBack(localStorage);
  if (!at) return;
  const time = at.toLocaleString(I18N.lang, { dateStyle: 'long', timeStyle: 'short' });
  showToast(
    Tm('Your library was damaged. It is back as it was on {0}; you may have to sign in again.', [time]),
    'warning',
    READ_MS,
  );
}
