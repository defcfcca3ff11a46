/** The library's lists that can be dragged into another order, each while it shows its stored one. */

import { normalizeSearch } from '../../shared/songs/search-text';
import { dropPreparedStream } from '../player/stream/prepared-stream';
import { el } from '../shell/elements';
import { state } from '../shell/state';
import { tellStorageFull } from '../shell/storage/stored-lists';
import { moveItem } from '../shell/widgets/drag';
import { initListReordering } from '../shell/widgets/reorder';
import { saveFavorites } from './favorites/favorites';
import { renderFavoritesView } from './favorites/favorites-view';
import { renderPlaylistsList } from './playlists/playlist-lists';
import { renderPlaylistPage } from './playlists/playlist-page';
import { currentPlaylist, writePlaylists } from './playlists/playlists';
import { getLibrarySort, getTrackSortMode, type TrackListKind } from './songs/sort-menus';
import { songOfRow } from './songs/track-row';

export function setUpReordering(): void {
  initListReordering({
    container: el.playlistsList,
    itemSelector: '.playlist-item',
    isFilterActive: () => getLibrarySort('playlists') !== 'custom',
    setOrder(from, to) {
      moveItem(state.playlists, from, to);
      renderPlaylistsList();
      writePlaylists();
    },
  });
  reorderSongs('playlist', (from, to) => {
    moveItem(currentPlaylist()?.tracks ?? [], from, to);
    renderPlaylistPage();
    writePlaylists();
  });
  reorderSongs('favorites', (from, to) => {
    moveItem(state.favorites, from, to);
    renderFavoritesView();
    if (!saveFavorites()) tellStorageFull();
  });
}

function reorderSongs(kind: TrackListKind, setOrder: (from: number, to: number) => void): void {
  initListReordering({
    container: el[`${kind}TracksList`],
    itemSelector: '.track-row',
    positionOf: (row) => songOfRow(row)?.index,
    isFilterActive: () =>
      getTrackSortMode(kind) !== 'manual' || normalizeSearch(el[`${kind}SearchInput`]?.value) !== '',
    onDragStart: dropPreparedStream,
    setOrder,
  });
}
