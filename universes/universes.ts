/** The worlds that share the window: the player, the maker's film website in two parts, and the animes. */

import { SELVO_CONFIG } from '../shared/config';

export type UniverseId = 'music' | 'film' | 'culture' | 'browser';

interface Universe {
  id: UniverseId;
  name: string;
  /** Its name in the title bar's tabs. */
  tab: string;
}

export const UNIVERSES: readonly Universe[] = [
  { id: 'music', name: 'Selvo Music', tab: 'Musique' },
  { id: 'film', name: 'Ciné', tab: 'Ciné' },
  { id: 'culture', name: 'Culture', tab: 'Culture' },
  { id: 'browser', name: 'Animés', tab: 'Animés' },
];

export const NOT_SET_UP = 'Cet univers n’est pas encore configuré';

/** The film website and the anime site exist only where the application was given their addresses. */
export function isSetUp(id: UniverseId): boolean {
  if (id === 'music') return true;
  return Boolean(id === 'browser' ? SELVO_CONFIG.BROWSER_URL : SELVO_CONFIG.FILM_URL);
}

export function openUniverse(id: UniverseId): void {
  localStorage.setItem('selvo_last_universe', id);
  if (id === 'culture') window.hostAPI?.selvoOpen('film', '', '/culture');
  else window.hostAPI?.selvoOpen(id);
}
