/** The colour of the application's own icon. The host keeps the choice and shows it outside the page. */

import { vipAllows } from '../shell/rights';

const ICONS = {
  violet: 'Violet',
  rouge: 'Rouge',
  rose: 'Rose',
  bleu: 'Bleu',
  or: 'Or',
  nuit: 'Argent',
  clair: 'Clair',
};

const TITLE = 'Icône de l’application';

export function addAppIconRow(): void {
  const group = document.querySelector('[data-group="colors"]');
  const { hostAPI } = window;
  if (!group || !hostAPI || document.getElementById('setting-selvo-appicon')) return;
  const row = document.createElement('div');
  row.id = 'setting-selvo-appicon';
  row.className = 'setting-item stacked';
  row.dataset.noI18n = '';
  row.innerHTML = `<div class="setting-text">
      <div class="setting-name">${TITLE}</div>
      <div class="setting-hint">Fenêtre, barre des tâches et zone de notification</div>
    </div>
    <div class="app-icons" role="radiogroup" aria-label="${TITLE}">${Object.entries(ICONS)
      .map(
        ([id, label]) => `<button role="radio" aria-checked="false" data-icon="${id}">
          <img src="../assets/app-icons/${id}.png" width="44" height="44" alt="" loading="lazy" />${label}</button>`,
      )
      .join('')}</div>`;

  const buttons = [...row.querySelectorAll<HTMLElement>('[data-icon]')];
  const mark = (id: string) => {
    for (const button of buttons) button.setAttribute('aria-checked', String(button.dataset.icon === id));
  };
  const showCurrent = async () => mark(await hostAPI.getAppIcon().catch(() => 'violet'));
  for (const button of buttons) {
    const { icon = '' } = button.dataset;
    button.addEventListener('click', () => {
      if (icon !== 'violet' && !vipAllows('android.icon')) return;
      mark(icon);
      hostAPI.setAppIcon(icon).then(mark, showCurrent);
    });
  }

  const looks = group.querySelector(':scope > #setting-selvo-presets');
  if (looks) looks.after(row);
  else group.prepend(row);
  void showCurrent();
}
