/** Where the playlists are listed: the drawer under the navigation, and their row on the home. */

import { byId, el } from '../../shell/elements';
import { icon } from '../../shell/icons';
import { isRailDrawerOpen } from '../../shell/layout/rail-drawer';
import type { Playlist } from '../../shell/records';
import { state } from '../../shell/state';
import { actAsButton } from '../../shell/widgets/act-as-button';
import { line } from '../../shell/widgets/line';
import { make } from '../../shell/widgets/make';
import { redraw } from '../../shell/widgets/redraw';
import { showName } from '../../shell/widgets/show-name';
import { bindHorizontalWheel } from '../home/sideways-rows';
import { sortedLibrary } from '../songs/sort-menus';
import { openCreatePlaylistModal } from './create-dialog';
import { renderPlaylistCover } from './playlist-cover';
import { openPlaylistDetail, shownPlaylistId } from './playlist-page';

/** What is out of sight is drawn when it appears. */
export function renderPlaylistsList(): void {
  if (state.currentView === 'discover') renderHomePlaylists();
  if (isRailDrawerOpen()) renderDrawerPlaylists();
}

export function renderDrawerPlaylists(): void {
  const items = sortedLibrary('playlists', state.playlists).map((playlist) =>
    playlistItem(playlist, () => openPlaylistDetail(playlist.id)),
  );
  redraw(el.playlistsList, items.length ? items : [line('list-empty', 'No playlists yet')]);
  markOpenPlaylist();
}

export function markOpenPlaylist(): void {
  for (const item of el.playlistsList?.querySelectorAll<HTMLElement>('.playlist-item') ?? []) {
    const isOpen = item.dataset.id === shownPlaylistId();
    item.classList.toggle('active', isOpen);
    item.setAttribute('aria-current', String(isOpen));
  }
}

/** A playlist in the drawer, or in the dialog that adds songs to one. */
export function playlistItem(playlist: Playlist, choose: () => void): HTMLElement {
  const [cover, name] = [make('span'), make('span', 'track-title')];
  const { length } = playlist.tracks;
  renderPlaylistCover(cover, playlist, 44);
  showName(name, playlist.name, 'untitled');
  const count = line('track-by', length === 1 ? '1 track' : '{0} tracks', length);
  const item = make('button', 'playlist-item', cover, make('span', 'playlist-item-text', name, count));
  item.dataset.id = playlist.id;
  item.addEventListener('click', choose);
  return item;
}

export function renderHomePlaylists(): void {
  const row = byId('row-home-playlists');
  if (!row) return;
  const first = card(
    make('span', 'sp-card-art art-none', icon('add')),
    line('sp-card-title', 'New playlist'),
    line('sp-card-sub', state.playlists.length ? '' : 'Make your first one'),
    openCreatePlaylistModal,
  );
  redraw(row, [first, ...state.playlists.map(playlistCard)]);
  bindHorizontalWheel(row);
}

function playlistCard(playlist: Playlist): HTMLElement {
  const [cover, name] = [make('span', 'sp-card-art'), make('div', 'sp-card-title')];
  const { length } = playlist.tracks;
  renderPlaylistCover(cover, playlist, 150);
  showName(name, playlist.name, 'Untitled');
  const count = line('sp-card-sub', length === 1 ? '1 song' : '{0} songs', length);
  return card(cover, name, count, () => openPlaylistDetail(playlist.id));
}

function card(art: HTMLElement, title: HTMLElement, sub: HTMLElement, open: () => void): HTMLElement {
  const element = make('div', 'sp-card mix-card', art, make('div', 'sp-card-text', title, sub));
  actAsButton(element, open);
  return element;
}
