/** A backup takes the place of the open profile's library and settings, and the page starts again. */

import { pauseNow } from '../../player/playback';
import { runSteps } from '../../shell/start/steps';
import { PlovikProfiles, takeOverStorage } from '../../shell/storage/profiles';
import { areWritesRefused } from '../../shell/storage/storage-guard';
import { showToast } from '../../shell/toasts';
import { askToConfirm, type Question } from '../../shell/widgets/confirm';
import { T, Tm, type TranslatableMessage } from '../../shell/words';
import { nameOf } from '../profiles/profile-name';
import { isSyncing, stopSync } from '../sync/switches';
import { noteRestored } from '../sync/uncompared';
import { parseBackupFile, type RestorePlan, readBackup } from './backup-file';
import { favoriteCount, playlistCount } from './counts';
import { replaceStored } from './replace-stored';
import { Unreadable } from './unreadable';

const RESTART_MS = 700;
/** Bad news has to be read before the page goes. */
const RESTART_AFTER_FAILURE_MS = 3500;

export async function restoreBackup(file: File): Promise<void> {
  let plan: RestorePlan;
  try {
    plan = readBackup(await parseBackupFile(file));
  } catch (error) {
    console.warn('The backup could not be read:', error);
    return showToast(Tm(error instanceof Unreadable ? error.message : "Couldn't read that file"), 'error');
  }
  if (!plan.counts.keys) return showToast(Tm('That backup has nothing SELVO can restore'), 'error');
  if (await askToConfirm(questionAbout(plan))) restore(plan);
}

/** The sync compares at the next start, and takes what the restore changed to the other devices. */
function restore({ entries }: RestorePlan): void {
  if (areWritesRefused()) {
    showToast(Tm('The disk is full. Until there is room again, SELVO can save no changes.'), 'error');
    return;
  }
  runSteps([pauseNow, stopSync]);
  const storage = takeOverStorage();
  runSteps([() => noteRestored(storage)]);
  const isWhole = replaceStored(storage, entries);
  // Whatever the listener did from here on would be lost.
  for (const part of document.querySelectorAll<HTMLElement>('body > :not(#toast-container)'))
    part.inert = true;
  if (isWhole) showToast(Tm('Backup restored. Restarting…'), 'success');
  else showToast(Tm("The storage is full: part of the backup couldn't be restored"), 'error');
  setTimeout(() => location.reload(), isWhole ? RESTART_MS : RESTART_AFTER_FAILURE_MS);
}

function questionAbout(plan: RestorePlan): Question {
  const what = [originOf(plan), playlistCount(plan.counts.playlists), favoriteCount(plan.counts.favorites)];
  const outcome = [
    T("Its playlists, favorites, history and settings are replaced by the backup's."),
    ...(isSyncing() ? [T('Devices this profile syncs with get the restored ones too.')] : []),
    T('SELVO restarts afterwards.'),
  ];
  return {
    title: Tm('Restore a backup'),
    text: [
      Tm('Restore {0} ({1}, {2}) into the profile "{3}"?', [...what, nameOf(PlovikProfiles.current())]),
      outcome.join(' '),
    ],
    yes: Tm('Restore'),
  };
}

function originOf({ source, profileName }: RestorePlan): TranslatableMessage {
  if (source === 'legacy') return Tm('this account file');
  return profileName ? Tm('the backup of "{0}"', [profileName]) : Tm('this backup');
}
