/** Rights, the VIP category and the community's invitation on the music page. */

import { SELVO_CONFIG } from '../../../shared/config';
import { on } from '../../shell/events';
import { whenShown } from '../../shell/layout/views';
import { useGate } from '../../shell/rights';
import { addSettingsCategory, categoryButtons } from '../../shell/settings/categories';
import { refreshRights } from '../account/refresh';
import { scheduleInvitation } from './invitation';
import { SelvoVip, syncLookFlag } from './vip';

/** Before the first paint, which reads the colours flag. */
export function startVip(): void {
  if (!SELVO_CONFIG.SERVER) return;
  window.SelvoVip = SelvoVip;
  useGate(SelvoVip);
  syncLookFlag();
  on('selvo:rights', syncLookFlag);
}

export function setUpVip(): void {
  if (SELVO_CONFIG.SERVER) addVipCategory();
  if (SELVO_CONFIG.DISCORD && !new URLSearchParams(location.search).has('settings')) {
    on('plovik:ready', scheduleInvitation);
  }
}

function addVipCategory(): void {
  const section = addSettingsCategory({ id: 'vip', label: 'VIP', icon: 'crown' });
  const button = categoryButtons().find(({ dataset }) => dataset.cat === 'vip');
  for (const first of [section, button]) first?.parentElement?.prepend(first);
  const page = Object.assign(section.appendChild(document.createElement('div')), { lang: 'fr' });
  page.dataset.noI18n = '';

  const draw = () => void import('./category').then(({ drawVipCategory }) => drawVipCategory(page));
  const drawAgain = () => page.hasChildNodes() && draw();
  whenShown('settings', draw);
  on('selvo:rights', drawAgain);
  on('selvo:account', drawAgain);
  // The status may have changed on another device, or on the community's side.
  button?.addEventListener('click', () => {
    void refreshRights();
    draw();
  });
}
