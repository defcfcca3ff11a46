import { mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { app, dialog } from 'electron';
import { attempt } from '../system/attempt';
import { trNative } from '../system/dialogs';

/** Says why, and ends: left running without a window, it would keep every later start from opening one. */
export function giveUp(error: unknown): void {
  dialog.showErrorBox(
    'SELVO',
    `${trNative('SELVO cannot open.', 'SELVO ne peut pas s’ouvrir.')}\n${inWords(error)}`,
  );
  app.exit(1);
}

function inWords(error: unknown): string {
  if (!(error instanceof Error)) return String(error);
  if (!/^(ENOSPC|EDQUOT)/.test(error.message)) return error.message;
  return trNative(
    'The disk is full. Free some space, then open it again.',
    'Le disque est plein. Libère de la place, puis rouvre-le.',
  );
}

/** The lock is refused alike when another copy holds it and when it can't be written down. */
export function endWithoutLock(): void {
  const folder = app.getPath('userData');
  const probe = join(folder, `probe-${process.pid}`);
  try {
    mkdirSync(folder, { recursive: true });
    writeFileSync(probe, 'room');
    app.quit();
  } catch (error) {
    // Before it is ready, Linux shows no dialog; on a full disk it may never get that far.
    console.error(inWords(error));
    void app.whenReady().then(() => giveUp(error));
  } finally {
    attempt(() => rmSync(probe), null);
  }
}
