import { spawn } from 'node:child_process';
import { dirname } from 'node:path';
import { app } from 'electron';
import { programFile } from '../install/program-file';
import { linkIn } from './links';

/** Ends the application the usual way and starts it again, in the newest version that works. */
export function restart(): void {
  // A link that this run was opened with has been followed already.
  const link = linkIn(process.argv);
  const args = process.argv.slice(1).filter((argument) => argument !== link);
  if (comesBackByUs()) {
    giveWayTo(programFile(), args);
    return;
  }
  app.relaunch({ args });
  app.quit();
}

/** The same for a start that failed: nobody is asked, and its link still counts. */
export function startOver(): void {
  const args = process.argv.slice(1);
  if (comesBackByUs()) startAfterUs(programFile(), args);
  else app.relaunch({ args });
  app.exit();
}

/**
 * On Linux, what Electron relaunches may never gain rights again: no AppImage mounts itself then, and no update can
 * ask for the administrator.
 */
function comesBackByUs(): boolean {
  const isHeldDown = process.platform === 'linux' && app.isPackaged;
  return isHeldDown || programFile() !== process.execPath;
}

/** Ends the application and starts this program in its place. */
export function giveWayTo(file: string, args: string[]): void {
  // There it can be told at any time: Electron itself waits for our end.
  if (process.platform === 'win32') startAfterUs(file, args);
  else app.once('quit', () => startAfterUs(file, args));
  app.releaseSingleInstanceLock();
  app.quit();
}

const AFTER_US = 'for _ in $(seq 100); do kill -0 "$0" || break; sleep 0.1; done; exec "$@"';

/** The storage stays locked for a moment after `quit`, and a page that finds it so starts with an empty one. */
function startAfterUs(file: string, args: string[]): void {
  // They name the file that this copy is packed in, and the next one may be installed.
  delete process.env.APPIMAGE;
  delete process.env.PORTABLE_EXECUTABLE_FILE;
  if (process.platform === 'win32') {
    app.relaunch({ execPath: file, args });
    return;
  }
  spawn('/bin/sh', ['-c', AFTER_US, String(process.pid), file, ...args], {
    cwd: dirname(file),
    detached: true,
    stdio: 'ignore',
  })
    .on('error', () => {})
    .unref();
}
