import { app } from 'electron';
import { linkIn } from './links';

/** Ends the application the usual way and starts it again, in the newest version that works. */
export function restart(): void {
  // Packed in one file, the running executable lies in a folder that vanishes with its process.
  const packed = process.env.APPIMAGE || process.env.PORTABLE_EXECUTABLE_FILE;
  // A link that this run was opened with has been followed already.
  const link = linkIn(process.argv);
  const args = process.argv.slice(1).filter((argument) => argument !== link);
  app.relaunch({ args, ...(packed ? { execPath: packed } : {}) });
  app.quit();
}
