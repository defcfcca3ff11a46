/** Settings, "VIP": the account's status, how the VIP is obtained and what it adds. French in every language. */

import { icon } from '../../shell/icons';
import { pillButton, settingGroup, settingRow } from '../../shell/settings/rows';
import { openSettings } from '../../shell/settings/settings-frame';
import { showToast } from '../../shell/toasts';
import { make } from '../../shell/widgets/make';
import { redraw } from '../../shell/widgets/redraw';
import { signedInAccount } from '../account/client';
import { accountStanding, refreshRights } from '../account/refresh';
import { isVip } from './allowance';
import { communityLink } from './invitation';
import { PERKS } from './perks';
import { vipStatus } from './status';

export function drawVipCategory(page: HTMLElement): void {
  redraw(page, [statusCard(), ...(isVip() ? [] : howToGet()), ...perks(), ...community()]);
}

function statusCard(): HTMLElement {
  const { name, hint } = vipStatus();
  const control = signedInAccount()
    ? pillButton('Actualiser mon statut', () => void refresh())
    : pillButton('Se connecter', () => openSettings('sync'));
  const card = settingRow(name, hint, control);
  card.classList.add('vip-status');
  card.prepend(icon('crown'));
  if (isVip()) {
    card.classList.add('is-vip');
    card.querySelector('.setting-name')?.append(make('span', 'vip-badge', 'VIP'));
  }
  return card;
}

/** Says how it went: where nothing changed, the button would seem dead. */
async function refresh(): Promise<void> {
  await refreshRights();
  const { failure } = accountStanding();
  if (failure) showToast(failure, 'error');
  else if (signedInAccount()) showToast('Statut actualisé', 'success');
}

function howToGet(): HTMLElement[] {
  const text =
    'Le VIP s’obtient sur le Discord de Selvo : il n’y a aucun paiement dans l’application. Il s’ajoute à ton compte SELVO et vaut sur tous tes appareils.';
  return settingGroup(
    'Obtenir le VIP',
    noteWith(text, communityLink('Obtenir le VIP sur Discord', 'btn-pill-primary')),
  );
}

function perks(): HTMLElement[] {
  const groups = Object.entries(PERKS).map(([heading, rows]) => {
    const lines = rows.map(([adds, free]) => settingRow(adds, `Gratuit : ${free}`));
    return make('div', 'vip-perks', make('h4', '', heading), ...lines);
  });
  return settingGroup('Ce que le VIP ajoute', ...groups);
}

function community(): HTMLElement[] {
  const text = 'Nouveautés, demandes de films, entraide : rejoins la communauté Selvo sur Discord.';
  return settingGroup(
    'Communauté',
    noteWith(text, communityLink('Rejoindre le Discord', 'btn-outline-pill')),
  );
}

function noteWith(text: string, link: HTMLElement): HTMLElement {
  return make('div', 'setting-item vip-note', make('p', 'setting-text', text), link);
}
