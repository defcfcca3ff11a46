/** The host keeps a spare copy of the storage outside the engine's folder, for the day that the engine loses it. */

import { belongsInCopy, takePutBack } from '../../../shared/spare-copy';
import { showToast } from '../toasts';
import { I18N, Tm } from '../words';
import { followStorage } from './profiles';

const REST_MS = 60_000;
const READ_MS = 12_000;

let isDue = false;
let timer: number | undefined;

/** Comes after all that saves as the page goes: then the last copy is made. */
export function setUpSpareCopy(): void {
  if (!window.hostAPI) return;
  tellPutBack();
  followStorage((key) => {
    if (!belongsInCopy(key)) return;
    isDue = true;
    timer ??= window.setTimeout(() => requestIdleCallback(copyIfDue), REST_MS);
  });
  window.addEventListener('beforeunload', copyIfDue);
}

/** For what must not come back: neither copy holds it any more. */
export async function forgetInCopies(): Promise<void> {
  await keep();
  await keep();
}

function copyIfDue(): void {
  if (isDue) void keep();
}

async function keep(): Promise<void> {
  clearTimeout(timer);
  timer = undefined;
  isDue = false;
  const isKept = await window.hostAPI?.keepLibrary().catch((error: unknown) => {
    console.warn('The spare copy could not be made:', error);
    return false;
  });
  if (!isKept) isDue = true;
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
