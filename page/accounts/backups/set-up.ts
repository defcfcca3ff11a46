/** Wires the buttons of playlist files and backups. What they do is loaded when one is pressed. */

import { byId } from '../../shell/elements';
import { whenShown } from '../../shell/layout/views';
import { PlovikProfiles } from '../../shell/storage/profiles';
import { I18N } from '../../shell/words';
import { nameOf } from '../profiles/profile-name';

const PLAYLIST_IMPORTS = ['btn-import-json-playlists', 'btn-open-json-import', 'btn-cpm-json'];

export function setUpBackups(): void {
  onClick('btn-export-playlist', async () => (await import('./export-playlists')).exportOpenPlaylist());
  onClick('btn-export-all-playlists', async () => (await import('./export-playlists')).exportAllPlaylists());
  onClick('btn-export-account', async () => (await import('./save-backup')).saveBackup());
  onPicked('json-playlist-file-input', PLAYLIST_IMPORTS, async (files) =>
    (await import('./import-playlists')).importPlaylistFiles(files),
  );
  onPicked('account-file-input', ['btn-import-account'], async ([file]) =>
    (await import('./restore')).restoreBackup(file),
  );
  whenShown('settings', tellWhoseBackup);
}

function onClick(id: string, run: () => unknown): void {
  byId(id)?.addEventListener('click', run);
}

function onPicked(id: string, buttons: string[], use: (files: [File, ...File[]]) => Promise<void>): void {
  const picker = byId(id, 'input');
  for (const button of buttons) onClick(button, () => picker?.click());
  picker?.addEventListener('change', () => {
    const [first, ...others] = picker.files ?? [];
    // Lets the same file be picked again. It also empties the list, hence the copy.
    picker.value = '';
    if (first) void use([first, ...others]);
  });
}

function tellWhoseBackup(): void {
  const hint =
    PlovikProfiles.list().length > 1
      ? '{0}: playlists, favorites, history, Encore and settings in one file'
      : 'Playlists, favorites, history, Encore and settings in one file';
  I18N.text(byId('export-account-hint'), hint, [nameOf(PlovikProfiles.current())]);
}
