/** The Settings category of the listener's own applications, the first of the list. */

import { icon } from '../page/shell/icons';

const CATEGORY = 'apps';

export function appsSection(): HTMLElement | null {
  return document.querySelector(`#view-settings .settings-section[data-cat="${CATEGORY}"]`);
}

export function mountAppsSettings(): void {
  const list = document.getElementById('settings-nav');
  const firstSection = document.querySelector('#view-settings .settings-section');
  if (!list || !firstSection || appsSection()) return;
  const name = 'Mes applications';

  const label = document.createElement('span');
  label.textContent = name;
  const button = document.createElement('button');
  button.className = 'settings-nav-btn';
  button.dataset.cat = CATEGORY;
  button.dataset.noI18n = '';
  button.append(icon('category-apps'), label);
  list.prepend(button);

  const title = document.createElement('h2');
  title.className = 'settings-section-title';
  title.textContent = name;
  const section = document.createElement('section');
  section.className = 'settings-section cat-hidden';
  section.dataset.cat = CATEGORY;
  section.dataset.noI18n = '';
  section.append(title);
  firstSection.before(section);
}
