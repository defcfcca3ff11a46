import { shell } from 'electron';
import { SELVO_CONFIG } from '../../shared/config';
import { SELVO_MAJ_SIG } from '../../shared/signed-update';
import { handle } from '../bridge/handle';
import { restart } from '../start/restart';
import { push } from '../window/main-window';
import { appVersion } from '../window/pages';
import { checkInstaller, installUpdate } from './installer-update';
import { Updater } from './updater';

const FIRST_CHECK_MS = 20_000;
const CHECK_EVERY_MS = 6 * 60 * 60_000;

/** Keeps the application up to date, and lets the pages show and steer it. */
export function setUpUpdates(): void {
  const server = SELVO_CONFIG.SERVER;
  // Without a server to ask and a key to check its answers with, there is nothing that could be installed.
  const boot = server && SELVO_MAJ_SIG.PUBLIC_KEY ? globalThis.SELVO_BOOT : null;
  const updater = new Updater({
    running: appVersion(),
    boot: boot ?? null,
    server,
    onChange: (status) => push('selvo-update', status),
    checkInstaller,
  });

  handle('selvo-update-status', () => updater.status);
  handle('selvo-update-check', () => updater.check(true));
  handle('selvo-update-restart', () => {
    if (updater.status.ready) restart();
  });
  handle('selvo-update-download', () => void getApplication(updater, server));

  if (!boot) return;
  setTimeout(() => {
    void updater.cleanUp();
    void updater.check(false);
  }, FIRST_CHECK_MS).unref();
  setInterval(() => void updater.check(false), CHECK_EVERY_MS).unref();
}

/** Installs the new application, or shows where to get it. */
async function getApplication({ status }: Updater, server: string): Promise<void> {
  if (status.installer && (await installUpdate())) return;
  if (server) await shell.openExternal(status.page ?? `${server}/telecharger`);
}
