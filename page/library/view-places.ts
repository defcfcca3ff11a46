/** All views share one scrolling column: each opens at its top, and Back returns to where the page was left. */

import { byId } from '../shell/elements';
import { afterViewChange, beforeViewChange } from '../shell/layout/views';
import type { ViewName } from '../shell/records';
import { state } from '../shell/state';

/** Opened from a place in another view, to which Back returns. */
const PAGES = new Set<ViewName>(['album', 'artist', 'playlist-detail']);

const places = new Map<ViewName, number>();
let shown: ViewName = 'discover';

export function setUpViewPlaces(): void {
  const column = byId('main-content');
  if (!column) return;
  beforeViewChange(() => places.set(shown, column.scrollTop));
  afterViewChange((view) => {
    // A view that is only drawn again stays where it is.
    if (view === shown) return;
    const isBack = PAGES.has(shown) && (!PAGES.has(view) || view === state.previousView);
    column.scrollTop = (isBack && places.get(view)) || 0;
    shown = view;
  });
}
