/** Other drawings for the icons of the navigation and the player bar. The sprite holds them as "PACK-NAME". */

import { whenReloaded } from '../../shell/storage/reload';
import { wireSettingDropdown } from '../settings/setting-dropdown';

const KEY = 'plovik_icon_pack';
/** The page's own icons. */
const DEFAULT_PACK = 'material';
const ICON_PACKS = ['sf', 'lucide', 'solar'];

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

function applyIconPack(): void {
  const pack = ICON_PACKS.find((id) => id === localStorage.getItem(KEY));
  document.body.dataset.iconPack = pack ?? DEFAULT_PACK;
  for (const [id, name] of Object.entries(TARGETS)) {
    const use = document.querySelector(`#${id} use`);
    const wanted = pack ? `#i-${pack}-${name}` : `#i-${name}`;
    if (use?.getAttribute('href') !== wanted) use?.setAttribute('href', wanted);
  }
}

export function setUpIconPacks(): void {
  applyIconPack();
  wireSettingDropdown({ name: 'icon-pack', key: KEY, fallback: DEFAULT_PACK, onPick: applyIconPack });
  whenReloaded([KEY], applyIconPack);
}
