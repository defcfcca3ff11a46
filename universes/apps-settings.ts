/** The Settings category of the listener's own applications. */

import { addSettingsCategory, settingsSection } from '../page/shell/settings/categories';

export function appsSection(): HTMLElement | null {
  return settingsSection('apps');
}

export function mountAppsSettings(): void {
  addSettingsCategory({ id: 'apps', label: 'Mes applications', icon: 'category-apps' }).dataset.noI18n = '';
}
