import { renameSync } from 'node:fs';
// biome-ignore lint/style/noRestrictedImports: everybody else comes here
import { rename } from 'node:fs/promises';
import { setTimeout as wait } from 'node:timers/promises';

const PATIENCE_MS = 8000;
/** The whole application stands still for it. */
const PATIENCE_AT_ONCE_MS = 500;
const PAUSE_MS = 50;

/**
 * Gives a finished file its name, and takes that from an older one. Windows refuses it while another program holds
 * either of them open: a player, or a virus scanner that looks at everything new.
 */
export async function moveIntoPlace(from: string, to: string, move = rename): Promise<void> {
  const end = Date.now() + PATIENCE_MS;
  for (;;) {
    try {
      await move(from, to);
      return;
    } catch (error) {
      if (!isHeldOpen(error)) throw error;
      if (Date.now() > end) throw new Error('another program holds the file open', { cause: error });
    }
    await wait(PAUSE_MS);
  }
}

/** For whoever can't wait: what is written as the application ends, or read again at once. */
export function moveIntoPlaceSync(from: string, to: string): void {
  const end = Date.now() + PATIENCE_AT_ONCE_MS;
  for (;;) {
    try {
      renameSync(from, to);
      return;
    } catch (error) {
      if (!isHeldOpen(error) || Date.now() > end) throw error;
    }
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, PAUSE_MS);
  }
}

/** Elsewhere the first two mean that the file is not ours, which no waiting changes. */
function isHeldOpen(error: unknown): boolean {
  const { code = '' } = error as NodeJS.ErrnoException;
  return code === 'EBUSY' || (process.platform === 'win32' && ['EPERM', 'EACCES'].includes(code));
}
