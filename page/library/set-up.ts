/** Wires the library, once the page's elements are known. */

import { whenReloaded } from '../shell/reload';
import { state } from '../shell/state';
import { nextTrackArt } from './cover-fallbacks';
import { setUpFavorites, showFavorites } from './favorites';
import { setUpFavoritesView } from './favorites-view';
import { setUpHome } from './home';
import { setUpLocalFiles } from './local-files';
import { renderHistoryView, setUpPlayViews } from './play-views';
import { setUpRowEvents } from './row-events';
import { dedupeFavoriteTracks } from './same-song';
import { setUpSavedCovers } from './saved-covers';
import { setUpSearch } from './search';
import { setUpSearchSource } from './search-source';
import { setUpSidewaysRows } from './sideways-rows';
import { setUpSongMenu } from './song-menu';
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
