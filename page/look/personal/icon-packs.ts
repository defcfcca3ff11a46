/** Other drawings for the icons of the navigation and the player bar. The sprite holds them as "PACK-NAME". */

import type { Value } from '../../../shared/storage/settings';
import { follow } from '../../shell/storage/settings';

const TARGETS = {
  'nav-discover': 'discover',
  'nav-favorites': 'heart',
  'nav-albums': 'album',
  'nav-local': 'folder',
  'nav-history': 'history',
  'nav-settings': 'settings',
  'btn-shuffle': 'shuffle',
  'btn-prev': 'previous',
  'btn-next': 'next',
  'btn-repeat': 'repeat',
  'btn-toggle-lyrics-panel': 'lyrics',
  'btn-toggle-queue': 'queue',
  'btn-open-settings': 'equalizer',
  'volume-icon': 'volume',
};

function applyIconPack(pack: Value<'iconPack'>): void {
  document.body.dataset.iconPack = pack;
  for (const [id, name] of Object.entries(TARGETS)) {
    const use = document.querySelector(`#${id} use`);
    // The page's own icons have no name of their pack.
    const wanted = pack === 'material' ? `#i-${name}` : `#i-${pack}-${name}`;
    if (use?.getAttribute('href') !== wanted) use?.setAttribute('href', wanted);
  }
}

export function setUpIconPacks(): void {
  follow('iconPack', applyIconPack);
}
