/** Wires the playlists: their lists, their page and their dialogs. */

import { byId, el } from '../../shell/elements';
import { on } from '../../shell/events';
import { fillRailDrawer } from '../../shell/layout/rail-drawer';
import { afterViewChange, switchView, whenShown } from '../../shell/layout/views';
import { whenReloaded } from '../../shell/storage/reload';
import { setUpSortMenu } from '../songs/sort-menus';
import { setUpAddDialog } from './add-dialog';
import { setUpCreateDialog } from './create-dialog';
import { setUpDeleteDialog } from './delete-dialog';
import { removePlaylistDuplicates } from './duplicates';
import { setUpEditing } from './editing';
import { playOpenPlaylist, setupFavAllPlaylist } from './page-actions';
import {
  markOpenPlaylist,
  renderDrawerPlaylists,
  renderHomePlaylists,
  renderPlaylistsList,
} from './playlist-lists';
import { renderPlaylistPage, renderPlaylistSongs } from './playlist-page';
import { undoDelete } from './undo';

export function setUpPlaylists(): void {
  whenReloaded(['varnoli_playlists'], undoDelete.reapply);
  // A browser that is about to end may not wait for "pagehide".
  for (const leaving of ['beforeunload', 'pagehide']) window.addEventListener(leaving, undoDelete.flush);
  on('plovik:library', renderPlaylistsList);
  on('plovik:library', renderPlaylistPage);
  setUpLists();
  setUpPage();
  setUpAddDialog();
  setUpCreateDialog();
  setUpDeleteDialog();
}

function setUpLists(): void {
  fillRailDrawer('playlists', renderDrawerPlaylists);
  setUpSortMenu('playlists', renderDrawerPlaylists);
  afterViewChange(markOpenPlaylist);
  whenShown('discover', renderHomePlaylists);
  renderHomePlaylists();
}

function setUpPage(): void {
  whenShown('playlist-detail', renderPlaylistPage);
  byId('btn-back-playlists')?.addEventListener('click', () => switchView('discover'));
  byId('btn-play-playlist')?.addEventListener('click', () => playOpenPlaylist(false));
  byId('btn-shuffle-playlist')?.addEventListener('click', () => playOpenPlaylist(true));
  el.btnDedupePlaylist?.addEventListener('click', removePlaylistDuplicates);
  el.playlistSearchInput?.addEventListener('input', renderPlaylistSongs);
  setUpSortMenu('playlist', renderPlaylistSongs);
  setupFavAllPlaylist();
  setUpEditing();
}
