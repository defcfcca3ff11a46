/** The Settings category "Film". The title bar hands what is stored here to the website. */

import { settingGroup, settingRow, switchButton } from '../../page/shell/settings/rows';
import { FILM_SETTINGS, type FilmSetting } from '../../shared/film';
import { radioGroup } from '../settings/radio-group';
import { changeFilmSettings, readFilmSettings } from './stored-settings';

const painters: (() => void)[] = [];

export async function showFilmSettings(section: HTMLElement): Promise<void> {
  if (!painters.length) {
    section.dataset.noI18n = '';
    section.lang = 'fr';
    section.append(...settingGroup('Lecture', ...FILM_SETTINGS.map(row)));
  }
  paint();
  // They can be changed on the website too.
  const onSite = await window.hostAPI?.selvoFilmPrefsRead();
  if (onSite) choose(onSite);
}

function row(setting: FilmSetting): HTMLElement {
  return settingRow(
    setting.name,
    setting.hint ?? '',
    setting.choices ? choiceOf(setting) : switchOf(setting),
  );
}

function choiceOf(setting: FilmSetting): HTMLElement {
  const group = radioGroup(setting.name, setting.choices ?? [], (value) => choose({ [setting.key]: value }));
  painters.push(() => group.mark(chosen(setting)));
  return group.element;
}

function switchOf(setting: FilmSetting): HTMLElement {
  const button = switchButton(false, () => choose({ [setting.key]: !chosen(setting) }));
  painters.push(() => button.classList.toggle('active', chosen(setting) === true));
  return button;
}

function chosen({ key, usual }: FilmSetting): unknown {
  return readFilmSettings()[key] ?? usual;
}

function choose(changes: Record<string, unknown>): void {
  changeFilmSettings(changes);
  paint();
}

function paint(): void {
  for (const painter of painters) painter();
}
