/** Settings, Theme, "Ambiance": the ready-made looks on the music page. */

import { LOOK_SETTINGS } from '../page/look/colours/music-look';
import { vipLookBlocked } from '../page/shell/rights';
import { whenChanged } from '../page/shell/storage/settings';
import { LOOKS, writeLook } from './looks';
import { drawLooksRow, markLooksRow } from './looks-row';

export function setUpLooksSetting(): void {
  const row = document.querySelector('#setting-selvo-presets .looks-row');
  if (!row) return;
  drawLooksRow(row, LOOKS, (look) => {
    if (look.free || !vipLookBlocked()) writeLook(look);
  });

  // Other windows change the look too.
  const mark = () => markLooksRow(row);
  for (const type of ['storage', 'focus']) window.addEventListener(type, mark);
  whenChanged(LOOK_SETTINGS, mark);
}
