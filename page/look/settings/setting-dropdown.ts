/** A dropdown of the settings whose choice is one stored text. */

import { byId } from '../../shell/elements';
import { on } from '../../shell/events';
import { whenReloaded } from '../../shell/storage/reload';
import { markOption, setUpDropdown } from '../../shell/widgets/dropdown';

export interface SettingDropdown {
  /** As in "palette-style-dropdown". */
  name: string;
  key: string;
  fallback: string;
  /** Asked before a choice is stored. */
  mayPick?: (value: string) => boolean;
  onPick?: (value: string) => void;
}

export function wireSettingDropdown({ name, key, fallback, mayPick, onPick }: SettingDropdown): void {
  const menu = byId(`${name}-menu`);
  const show = () => showChoice(name, localStorage.getItem(key) || fallback, fallback);
  const close = setUpDropdown(name);
  menu?.addEventListener('click', ({ target }) => {
    const value = target instanceof Element && target.closest<HTMLElement>('[data-value]')?.dataset.value;
    if (typeof value !== 'string') return;
    close();
    if (mayPick && !mayPick(value)) return;
    localStorage.setItem(key, value);
    show();
    onPick?.(value);
  });
  show();
  on('plovik:i18n', show);
  whenReloaded([key], show);
}

/** A stored value that the menu doesn't know shows as the fallback. */
function showChoice(name: string, stored: string, fallback: string): void {
  const textOf = (value: string) =>
    byId(`${name}-menu`)?.querySelector(`[data-value="${CSS.escape(value)}"]`)?.textContent;
  const value = textOf(stored) ? stored : fallback;
  markOption(name, value);
  byId(`${name}-trigger`)
    ?.querySelector('span')
    ?.replaceChildren(textOf(value) ?? '');
}
