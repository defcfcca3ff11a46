/** The home has two layouts: rows of sleeves, or one large carousel. */

import { byId } from '../../shell/elements';
import { state } from '../../shell/state';
import { markChosen } from '../../shell/widgets/choice';
import { isShowingResults } from '../search/search';

const LAYOUT_KEY = 'plovik_home_layout';
const BUTTONS = { spotify: 'btn-home-spotify', plovik: 'btn-home-selvo' };

/** The rows layout. */
export function isSpotifyHome(): boolean {
  return (localStorage.getItem(LAYOUT_KEY) ?? 'spotify') === 'spotify';
}

/** The search's results share the home's view. */
export function isHomeShown(): boolean {
  return state.currentView === 'discover' && !isShowingResults();
}

export function setUpHomeLayout(changed: () => void): void {
  for (const [layout, id] of Object.entries(BUTTONS)) {
    byId(id)?.addEventListener('click', () => {
      localStorage.setItem(LAYOUT_KEY, layout);
      applyHomeLayout();
      changed();
    });
  }
  applyHomeLayout();
}

function applyHomeLayout(): void {
  const isRows = isSpotifyHome();
  document.body.classList.toggle('home-rows', isRows);
  for (const [layout, id] of Object.entries(BUTTONS)) {
    const button = byId(id);
    if (button) markChosen(button, (layout === 'spotify') === isRows);
  }
}
