/** "Add to playlist", for one song or for several. */

import type { Track } from '../../../shared/track';
import { songCover } from '../../shell/covers/cover-fallbacks';
import { closeModal, openModal } from '../../shell/dialogs';
import { byId } from '../../shell/elements';
import { stampAddedAt } from '../../shell/favorites/favorites';
import { icon } from '../../shell/icons';
import { state } from '../../shell/state';
import { showToast } from '../../shell/toasts';
import { line } from '../../shell/widgets/line';
import { make } from '../../shell/widgets/make';
import { showArtistName, showName } from '../../shell/widgets/show-name';
import { type OwnText, Tm } from '../../shell/words';
import { sayAdded, songsMissingIn } from './adding';
import { openCreatePlaylistFor } from './create-dialog';
import { dedupeTracks } from './duplicates';
import { playlistItem } from './playlist-lists';
import { addToPlaylist, playlistOf } from './playlists';

let songs: readonly Track[] = [];

const dialog = () => byId('add-to-playlist-modal');

/** With `many`, those songs are added in place of the one. */
export function openAddToPlaylistModal(track: Track | null, many: readonly Track[] | null = null): void {
  const one = many ? null : track;
  songs = many ?? (track ? [track] : []);
  byId('add-preview')?.classList.toggle('hidden', !one);
  if (one) {
    byId('add-preview-cover')?.classList.remove('art-none');
    byId('add-preview-cover')?.replaceChildren(songCover(one));
    showName(byId('add-preview-title'), one.title, 'untitled');
    showArtistName(byId('add-preview-artist'), one.artist, 'unknown artist');
  }
  const choices = state.playlists.map((playlist) => {
    const item = playlistItem(playlist, () =>
      addTo(playlist.id, one ? 'Added to "{0}"' : 'Added 1 track to "{0}"'),
    );
    const hasAll = songs.length > 0 && songsMissingIn(playlist.tracks, songs).length === 0;
    item.append(make('span', 'pick-mark', ...(hasAll ? [icon('check'), line('', 'Added')] : [icon('add')])));
    return item;
  });
  if (!choices.length) choices.push(line('list-empty', 'No playlists yet. Create one first.'));
  byId('playlist-pick-list')?.replaceChildren(...choices);
  openModal(dialog());
  byId('playlist-pick-list')?.querySelector('button')?.focus();
}

function addTo(id: string, wordsForOne: OwnText): void {
  closeModal(dialog());
  const playlist = playlistOf(id);
  if (!playlist || !songs.length) return;
  const added = songsMissingIn(playlist.tracks, songs).map(stampAddedAt);
  // The dialog takes a second click while it fades.
  songs = [];
  if (!added.length) {
    showToast(Tm('Already in "{0}"', [playlist.name]));
    return;
  }
  if (addToPlaylist(playlist, added)) sayAdded(added.length, playlist, wordsForOne);
}

function saveQueue(): void {
  const queued = dedupeTracks(state.queue.filter(Boolean));
  if (queued.length) openAddToPlaylistModal(null, queued);
  else showToast(Tm('Queue is empty. Play a track to start.'));
}

export function setUpAddDialog(): void {
  const close = () => closeModal(dialog());
  byId('btn-cancel-add-playlist')?.addEventListener('click', close);
  byId('btn-close-add-playlist')?.addEventListener('click', close);
  byId('btn-add-new-playlist')?.addEventListener('click', () => {
    close();
    openCreatePlaylistFor(songs);
  });
  byId('btn-save-queue')?.addEventListener('click', saveQueue);
}
