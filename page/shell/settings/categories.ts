/** Settings categories that a room adds at the start, beside those of the markup. */

import { icon } from '../icons';
import { make } from '../widgets/make';
import { I18N, type TranslatableMessage } from '../words';

export interface SettingsCategory {
  id: string;
  /** A plain text is shown as it is in every language; a message follows the language. */
  label: string | TranslatableMessage;
  icon: string;
}

export function settingsSection(id: string): HTMLElement | null {
  const sections = document.querySelectorAll<HTMLElement>('#view-settings .settings-section');
  return [...sections].find(({ dataset }) => dataset.cat === id) ?? null;
}

/** Adds the category's button to the list, and gives the section that its rows go into. */
export function addSettingsCategory(category: SettingsCategory): HTMLElement {
  const button = make('button', 'settings-nav-btn', icon(category.icon), named(make('span'), category));
  const title = named(make('h2', 'settings-section-title'), category);
  const section = make('section', 'settings-section cat-hidden', title);
  button.dataset.cat = category.id;
  section.dataset.cat = category.id;
  document.getElementById('settings-nav')?.append(button);
  document.getElementById('settings-pane')?.append(section);
  return section;
}

function named(element: HTMLElement, { label }: SettingsCategory): HTMLElement {
  element.dataset.noI18n = '';
  if (typeof label === 'string') element.textContent = label;
  else I18N.text(element, label);
  return element;
}
