import { spawn } from 'node:child_process';
import { dirname } from 'node:path';
import { app } from 'electron';
import { linkIn } from './links';

/** Ends the application the usual way and starts it again, in the newest version that works. */
export function restart(): void {
  // Packed in one file, the running executable lies in a folder that vanishes with its process.
  const { APPIMAGE, PORTABLE_EXECUTABLE_FILE } = process.env;
  // A link that this run was opened with has been followed already.
  const link = linkIn(process.argv);
  const args = process.argv.slice(1).filter((argument) => argument !== link);
  if (APPIMAGE) {
    // What Electron relaunches may gain no rights, and so can't mount itself.
    giveWayTo(APPIMAGE, args);
    return;
  }
  app.relaunch({ args, ...(PORTABLE_EXECUTABLE_FILE ? { execPath: PORTABLE_EXECUTABLE_FILE } : {}) });
  app.quit();
}

/** Ends the application and starts this program in its place. */
export function giveWayTo(file: string, args: string[]): void {
  app.once('quit', () => {
    spawn(file, args, { cwd: dirname(file), detached: true, stdio: 'ignore' })
      .on('error', () => {})
      .unref();
  });
  app.releaseSingleInstanceLock();
  app.quit();
}
