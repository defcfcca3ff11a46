import { spawnSync } from 'node:child_process';
import { join } from 'node:path';
import { app } from 'electron';
import { undoBootTry } from './version-choice';

export function isCompanionRun(): boolean {
  return process.argv.some((argument) => argument === 'lyrics' || argument === '--lyrics');
}

/** Shows the lyrics of the running application in this terminal: no window, no server, no lock. */
export function runCompanion(): void {
  undoBootTry();
  // Ctrl+C reaches both processes. The companion puts the terminal in order, and this one ends after it.
  process.on('SIGINT', () => {});
  // The same executable as a plain script runner. Waiting for it keeps the engine from starting at all.
  const { status } = spawnSync(process.execPath, [join(__dirname, 'lyrics-program.js'), 'lyrics'], {
    stdio: 'inherit',
    env: { ...process.env, ELECTRON_RUN_AS_NODE: '1' },
  });
  app.exit(status ?? 0);
}
