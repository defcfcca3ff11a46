/** Settings, Theme, "Ambiance": the ready-made looks on the music page. */

import { MUSIC_KEYS } from '../page/look/colours/music-look';
import { vipLookBlocked } from '../page/shell/rights';
import { reloadFromStorage, whenReloaded } from '../page/shell/storage/reload';
import { LOOKS, writeLook } from './looks';
import { drawLooksRow, markLooksRow } from './looks-row';

export function setUpLooksSetting(): void {
  const row = document.querySelector('#setting-selvo-presets .looks-row');
  if (!row) return;
  const keys = Object.values(MUSIC_KEYS);
  drawLooksRow(row, LOOKS, (look) => {
    if (!look.free && vipLookBlocked()) return;
    writeLook(look);
    reloadFromStorage(keys);
  });

  // The controls below the row, and other windows, change the look too.
  const mark = () => markLooksRow(row);
  for (const type of ['click', 'change']) row.closest('.m3-group')?.addEventListener(type, mark);
  for (const type of ['storage', 'focus']) window.addEventListener(type, mark);
  whenReloaded(keys, mark);
}
