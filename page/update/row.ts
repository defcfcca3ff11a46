/** The Updates row among the settings of the listener's applications. */

import { settingsSection } from '../shell/settings/categories';
import { type Updates, updateStatus } from './status';
import { rowWords } from './words';

export function drawUpdateRow(updates: Updates): void {
  const row = document.getElementById('selvo-maj-row') ?? addRow(updates);
  const [name, hint, button] =
    row?.querySelectorAll<HTMLElement>('.setting-name, .setting-hint, button') ?? [];
  if (!name || !hint || !button) return;
  const status = updateStatus();
  const words = rowWords(status, updates.isPhone);
  name.textContent = status.running ? `SELVO ${status.running}` : 'SELVO';
  hint.textContent = words.hint;
  button.textContent = words.action;
  button.classList.toggle('hidden', !words.action);
  const isOffer = Boolean(status.ready || status.native || status.apk);
  button.classList.toggle('btn-pill-primary', isOffer);
  button.classList.toggle('btn-outline-pill', !isOffer);
}

function addRow(updates: Updates): HTMLElement | null {
  const section = settingsSection('apps');
  if (!section) return null;
  const title = document.createElement('h3');
  title.className = 'settings-group-title';
  title.textContent = 'Mises à jour';
  const group = document.createElement('div');
  group.className = 'm3-group';
  group.innerHTML = `<div id="selvo-maj-row" class="setting-item">
      <div class="setting-text"><div class="setting-name"></div><div class="setting-hint"></div></div>
      <button></button>
    </div>`;
  group.querySelector('button')?.addEventListener('click', () => {
    const { ready, native, apk } = updateStatus();
    if (ready) updates.restart();
    else if (native || apk) updates.getApplication();
    else updates.search();
  });
  const heading = section.querySelector('.settings-section-title');
  if (heading) heading.after(title, group);
  else section.prepend(title, group);
  return group.querySelector('#selvo-maj-row');
}
