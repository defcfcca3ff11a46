/** Wires the library, once the page's elements are known. */

import { whenReloaded } from '../shell/start/reload';
import { state } from '../shell/state';
import { nextTrackArt } from './covers/cover-fallbacks';
import { setUpSavedCovers } from './covers/saved-covers';
import { setUpFavorites, showFavorites } from './favorites/favorites';
import { setUpFavoritesView } from './favorites/favorites-view';
import { dedupeFavoriteTracks } from './favorites/same-song';
import { setUpHome } from './home/home';
import { setUpSidewaysRows } from './home/sideways-rows';
import { setUpLocalFiles } from './local-files';
import { setUpSearch } from './search/search';
import { setUpSearchSource } from './search/search-source';
import { renderHistoryView, setUpPlayViews } from './songs/play-views';
import { setUpRowEvents } from './songs/row-events';
import { setUpSongMenu } from './songs/song-menu';
import { setUpViewPlaces } from './view-places';

export function setUpLibrary(): void {
  window.plovikArtNext = nextTrackArt;
  setUpSongMenu();
  setUpRowEvents();
  setUpSidewaysRows();
  setUpViewPlaces();
  setUpSavedCovers();
  setUpFavorites();
  setUpFavoritesView();
  setUpPlayViews();
  setUpSearchSource();
  setUpSearch();
  setUpHome();
  setUpLocalFiles();
  showFavorites();

  whenReloaded(['varnoli_favorites'], () => {
    state.favorites = dedupeFavoriteTracks(state.favorites);
    showFavorites();
  });
  whenReloaded(['varnoli_history'], () => {
    if (state.currentView === 'history') renderHistoryView();
  });
}
