/** Where the music and the downloads lie. The host picks, checks and moves; this asks and tells. */

import type { FolderChangeResult, FolderInfo } from '../../../shared/bridge/records';
import { byId } from '../../shell/elements';
import { showToast } from '../../shell/toasts';
import { I18N, type OwnText, T, Tm, translateIfKnown } from '../../shell/words';

type Host = NonNullable<Window['hostAPI']>;

const MOVE_QUESTION = [
  'Move your existing music to the new folder?',
  '',
  'OK: move all downloaded and imported files, then restart SELVO.',
  'Cancel: switch to the new folder without moving (files stay in the old one).',
] as const;
const LEAVE_QUESTION =
  'Switch all the same? Your files and lyrics stay in the old folder, and SELVO restarts without them.';
/** Long enough to read the notice. */
const RESTART_AFTER_MS = 400;

export async function updateMusicFolderUI(): Promise<void> {
  showFolder('music-folder-path', await known(window.hostAPI?.getDataDir()));
}

export async function updateDownloadFolderUI(): Promise<void> {
  const folder = await known(window.hostAPI?.getDownloadDir());
  showFolder('download-folder-path', folder);
  byId('btn-reset-download-folder')?.classList.toggle('hidden', !folder?.isCustom);
}

async function known(asked: Promise<FolderInfo> | undefined): Promise<FolderInfo | null> {
  return (await asked?.catch((error) => console.warn('A folder could not be read:', error))) ?? null;
}

function showFolder(line: string, folder: FolderInfo | null): void {
  if (!folder?.dir) I18N.text(byId(line), 'Unavailable');
  else I18N.text(byId(line), folder.isCustom ? '{0}' : '{0} (default)', [folder.dir]);
}

async function changeMusicFolder(host: Host, button: HTMLButtonElement): Promise<void> {
  const current = await known(host.getDataDir());
  const picked = await host.pickDataDir();
  if (!picked) return;
  if (picked === current?.dir) return showToast(Tm('This is already the music folder'));
  const move = window.confirm(MOVE_QUESTION.map((line) => T(line)).join('\n'));
  // Cancel, or Escape, is also what somebody presses who would rather keep the folder.
  if (!move && !window.confirm(T(LEAVE_QUESTION))) return;
  I18N.text(button, move ? 'Moving...' : 'Switching...');
  showToast(Tm(move ? 'Moving your music, this may take a while...' : 'Switching music folder...'));
  try {
    await granted(button, host.setDataDir(picked, move));
  } catch (error) {
    I18N.text(button, 'Change');
    throw error;
  }
  button.disabled = true;
  I18N.text(button, 'Restarting...');
  showToast(Tm('Restarting SELVO...'));
  setTimeout(() => host.restartApp(), RESTART_AFTER_MS);
}

async function changeDownloadFolder(host: Host, button: HTMLButtonElement): Promise<void> {
  const current = await known(host.getDownloadDir());
  const picked = await host.pickDownloadDir();
  if (!picked) return;
  if (picked === current?.dir) return showToast(Tm('This is already the download folder'));
  const dir = await granted(button, host.setDownloadDir(picked));
  await updateDownloadFolderUI();
  showToast(Tm('Downloads will be saved to {0}', [dir]));
}

async function resetDownloadFolder(host: Host, button: HTMLButtonElement): Promise<void> {
  await granted(button, host.resetDownloadDir());
  // The pressed button is about to be hidden, and would lose the focus.
  byId('btn-change-download-folder')?.focus();
  await updateDownloadFolderUI();
  showToast(Tm('Download folder reset to default'));
}

/** Keeps the button off while the host works. Answers the new folder, or throws the host's refusal. */
async function granted(
  button: HTMLButtonElement,
  change: Promise<FolderChangeResult>,
): Promise<string | null> {
  button.disabled = true;
  const result = await change.finally(() => {
    button.disabled = false;
  });
  if (!result.ok) throw new Error(result.error);
  return result.dir;
}

function whenPressed(id: string, change: typeof changeMusicFolder, failure: OwnText): void {
  const button = byId(id, 'button');
  button?.addEventListener('click', () => {
    if (!window.hostAPI) return;
    change(window.hostAPI, button).catch((error: Error) => {
      console.warn(`${failure}:`, error);
      showToast(translateIfKnown(error.message) || Tm(failure), 'error');
    });
  });
}

export function setUpFolders(): void {
  whenPressed('btn-change-music-folder', changeMusicFolder, 'Could not change the music folder');
  whenPressed('btn-change-download-folder', changeDownloadFolder, 'Could not change the download folder');
  whenPressed('btn-reset-download-folder', resetDownloadFolder, 'Could not reset the download folder');
}
