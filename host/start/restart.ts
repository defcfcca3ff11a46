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
  const file = programFile();
  // On Linux, what Electron relaunches may never gain rights again: no AppImage mounts itself then, and no update
  // can ask for the administrator.
  const isHeldDown = process.platform === 'linux' && app.isPackaged;
  if (isHeldDown || file !== process.execPath) {
    giveWayTo(file, args);
    return;
  }
  app.relaunch({ args });
  app.quit();
}

/** The storage stays locked for a moment after `quit`, and a page that finds it so starts with an empty one. */
const AFTER_US = 'for _ in $(seq 100); do kill -0 "$0" || break; sleep 0.1; done; exec "$@"';

/** Ends the application and starts this program in its place. */
export function giveWayTo(file: string, args: string[]): void {
  // They name the file that this copy is packed in, and the next one may be installed.
  const env = { ...process.env, APPIMAGE: undefined, PORTABLE_EXECUTABLE_FILE: undefined };
  const hasShell = process.platform !== 'win32';
  const program = hasShell ? '/bin/sh' : file;
  const given = hasShell ? ['-c', AFTER_US, String(process.pid), file, ...args] : args;
  app.once('quit', () => {
    spawn(program, given, { cwd: dirname(file), env, detached: true, stdio: 'ignore' })
      .on('error', () => {})
      .unref();
  });
  app.releaseSingleInstanceLock();
  app.quit();
}
