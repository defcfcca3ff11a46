import { currentPlaylist } from '../../library/playlists/playlists';
import type { Playlist } from '../../shell/records';
import { state } from '../../shell/state';
import { PlovikProfiles } from '../../shell/storage/profiles';
import { showToast } from '../../shell/toasts';
import { Tm } from '../../shell/words';
import { nameOf } from '../profiles/profile-name';
import { playlistFile } from './playlist-file';
import { saveFile } from './save-file';

export async function exportOpenPlaylist(): Promise<void> {
  const playlist = currentPlaylist();
  if (playlist) await exportPlaylists([playlist], playlist.name || 'playlist');
}

export function exportAllPlaylists(): Promise<void> {
  const whose = PlovikProfiles.list().length > 1 ? `-${nameOf(PlovikProfiles.current())}` : '';
  return exportPlaylists(state.playlists, `plovik-playlists${whose}`);
}

async function exportPlaylists(playlists: readonly Playlist[], name: string): Promise<void> {
  const [first, second] = playlists;
  if (!first) return showToast(Tm('No playlists to export'));
  await saveFile({
    kind: 'playlists',
    name,
    write: (appVersion) => JSON.stringify(playlistFile(playlists, { appVersion }), null, 2),
    saved: second ? Tm('Exported {0} playlists', [playlists.length]) : Tm('Exported "{0}"', [first.name]),
    failed: Tm("Couldn't export"),
  });
}
