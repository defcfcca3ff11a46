/** The Settings category "Film". The title bar hands what is stored here to the website. */

import { markChosen } from '../../page/look/settings/choice';
import { make } from '../../page/shell/widgets/make';
import { FILM_SETTINGS, type FilmSetting } from '../../shared/film';
import { changeFilmSettings, readFilmSettings } from './stored-settings';

const painters: (() => void)[] = [];

export async function showFilmSettings(section: HTMLElement): Promise<void> {
  if (!painters.length) {
    section.dataset.noI18n = '';
    section.lang = 'fr';
    section.append(
      make('h3', 'settings-group-title', 'Lecture'),
      make('div', 'm3-group', ...FILM_SETTINGS.map(row)),
    );
  }
  paint();
  // They can be changed on the website too.
  const onSite = await window.hostAPI?.selvoFilmPrefsRead();
  if (onSite) choose(onSite);
}

function row(setting: FilmSetting): HTMLElement {
  const text = make('div', 'setting-text', make('div', 'setting-name', setting.name));
  if (setting.hint) text.append(make('div', 'setting-hint', setting.hint));
  const control = setting.choices ? choiceOf(setting) : switchOf(setting);
  return make('div', 'setting-item', text, control);
}

function choiceOf(setting: FilmSetting): HTMLElement {
  const group = make('div', 'segmented');
  group.role = 'group';
  group.ariaLabel = setting.name;
  for (const [value, label] of setting.choices ?? []) {
    const button = make('button', '', label);
    button.addEventListener('click', () => choose({ [setting.key]: value }));
    painters.push(() => markChosen(button, chosen(setting) === value));
    group.append(button);
  }
  return group;
}

function switchOf(setting: FilmSetting): HTMLElement {
  const button = make('button', 'effect-switch-btn', make('span', 'effect-switch-thumb'));
  button.addEventListener('click', () => choose({ [setting.key]: !chosen(setting) }));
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
