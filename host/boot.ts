import { join } from 'node:path';
import { app } from 'electron';
import { startChosenVersion } from './start/version-choice';

const updatesOn = app.isPackaged || process.env.SELVO_MAJ_TEST === '1';

startChosenVersion({
  dir: updatesOn ? join(app.getPath('userData'), 'maj') : null,
  installed: app.getVersion(),
  start: startFrom,
});

/** An archive is a folder to the desktop host, laid out like the installed code. */
function startFrom(archive: string | null): void {
  const root = archive ?? join(__dirname, '..', '..');
  require(join(root, 'build', 'host', 'main.js'));
}
