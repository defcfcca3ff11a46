import { byId, el } from '../../shell/elements';
import { on } from '../../shell/events';
import { whenShown } from '../../shell/layout/views';
import { state } from '../../shell/state';
import { I18N } from '../../shell/words';
import { filterTracks, foundAmong } from '../songs/filter-tracks';
import { setUpSortMenu, sortTracksFor } from '../songs/sort-menus';
import { renderFound } from '../songs/track-list';

function renderFavoritesView(): void {
  const { favorites } = state;
  const found = filterTracks(favorites, el.favoritesSearchInput?.value);
  if (found !== favorites) I18N.text(byId('favorites-subtitle'), foundAmong(found, favorites));
  else {
    const template = favorites.length === 1 ? '{0} track saved' : '{0} tracks saved';
    I18N.text(byId('favorites-subtitle'), template, [favorites.length]);
  }
  renderFound(el.favoritesTracksList, sortTracksFor('favorites', found), favorites, 'favorites');
}

export function setUpFavoritesView(): void {
  whenShown('favorites', renderFavoritesView);
  on('plovik:favorites', () => state.currentView === 'favorites' && renderFavoritesView());
  el.favoritesSearchInput?.addEventListener('input', renderFavoritesView);
  setUpSortMenu('favorites', renderFavoritesView);
}
