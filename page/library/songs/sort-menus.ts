/** The sort menus: a hidden choice list holds the order, a drop-down of our own stands in front of it. */

import type { Track } from '../../../shared/track';
import { byId } from '../../shell/elements';
import { markOption, setUpDropdown } from '../../shell/widgets/dropdown';
import { make } from '../../shell/widgets/make';
import { I18N } from '../../shell/words';
import {
  type LibraryItem,
  type LibraryKind,
  type LibrarySortMode,
  librarySortMode,
  sortLibrary,
  sortTracks,
  type TrackSortMode,
  trackSortMode,
} from './track-sort';

/** All playlists share one order. */
export type TrackListKind = 'favorites' | 'playlist';
type SortKind = TrackListKind | LibraryKind;

export function getTrackSortMode(kind: TrackListKind): TrackSortMode {
  return trackSortMode(localStorage.getItem(keyOf(kind)));
}

/** A list plays, downloads and shows in this order. */
export function sortTracksFor(kind: TrackListKind, tracks: readonly Track[]): Track[] {
  return sortTracks(tracks, getTrackSortMode(kind));
}

export function getLibrarySort(kind: LibraryKind): LibrarySortMode {
  return librarySortMode(kind, localStorage.getItem(keyOf(kind)));
}

export function sortedLibrary<Item extends LibraryItem>(
  kind: LibraryKind,
  items: readonly Item[],
  plays?: (item: Item) => number,
): Item[] {
  return sortLibrary(kind, items, getLibrarySort(kind), plays && { plays });
}

/** Wires the menu of one list; `redraw` shows the list in its new order. */
export function setUpSortMenu(kind: SortKind, redraw: () => void): void {
  const choices = byId(`${kind}-sort`, 'select');
  if (!choices) return;
  const close = setUpDropdown(`${kind}-sort`);
  const options = [...choices.options].map(({ value, text }) => {
    const option = make('button', 'm3-dropdown-option');
    option.dataset.value = value;
    I18N.text(option, text);
    option.addEventListener('click', () => {
      close();
      if (value === choices.value) return;
      choices.value = value;
      choices.dispatchEvent(new Event('change'));
    });
    return option;
  });
  byId(`${kind}-sort-menu`)?.replaceChildren(...options);
  choices.addEventListener('change', () => {
    localStorage.setItem(keyOf(kind), choices.value);
    syncSortMenu(kind);
    redraw();
  });
  syncSortMenu(kind);
}

/** Shows the stored order; another device may have changed it. */
export function syncSortMenu(kind: SortKind): void {
  const choices = byId(`${kind}-sort`, 'select');
  if (!choices) return;
  choices.value = kind === 'favorites' || kind === 'playlist' ? getTrackSortMode(kind) : getLibrarySort(kind);
  markOption(`${kind}-sort`, choices.value);
  I18N.text(byId(`${kind}-sort-label`), choices.selectedOptions[0]?.text ?? '');
}

function keyOf(kind: SortKind): string {
  return `plovik_${kind}_sort`;
}
