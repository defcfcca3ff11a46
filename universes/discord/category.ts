/** The Settings category "Discord". Its rows are made once and painted anew, so that focus and caret stay. */

import { DEFAULTS, type DiscordSettings, SelvoDiscord } from '../../page/player/now-playing/discord-settings';
import { emit, on } from '../../page/shell/events';
import { pillButton, settingGroup, settingRow, switchButton } from '../../page/shell/settings/rows';
import { make } from '../../page/shell/widgets/make';
import { LONGEST_LINE } from '../../shared/discord';
import { radioGroup } from '../settings/radio-group';
import { APPLICATION, type Control, FILM, isSwitch, MUSIC } from './controls';
import { preview } from './preview';

/** Discord takes only a few changes in a short time. */
const TYPING_PAUSE_MS = 900;

const painters: ((settings: DiscordSettings) => void)[] = [];
let typing = 0;

export function showDiscordCategory(section: HTMLElement): void {
  if (!painters.length) {
    section.dataset.noI18n = '';
    section.lang = 'fr';
    section.append(mainSwitch(), options());
    on('plovik:track', paint);
  }
  paint();
}

function mainSwitch(): HTMLElement {
  const hint = 'Ton profil montre ce que tu écoutes tant que Discord est ouvert sur cet ordinateur.';
  const control = switchOf(SelvoDiscord.isOn, () => {
    SelvoDiscord.turn(!SelvoDiscord.isOn());
    announce();
  });
  return settingRow('Afficher sur Discord', hint, control);
}

function options(): HTMLElement {
  const card = make('div', 'discord-preview');
  const reset = pillButton('Réinitialiser', () => {
    SelvoDiscord.write(DEFAULTS);
    announce();
  });
  const all = make(
    'fieldset',
    'discord-options',
    card,
    ...settingGroup('Musique', ...MUSIC.map(row)),
    ...settingGroup('Film', ...FILM.map(row)),
    ...settingGroup('Avancé', row(APPLICATION), settingRow('Tout remettre par défaut', '', reset)),
  );
  painters.push(() => {
    all.disabled = !SelvoDiscord.isOn();
    card.replaceChildren(...preview());
  });
  return all;
}

function row(control: Control): HTMLElement {
  const made = settingRow(control.name, control.hint ?? '', inputOf(control));
  const { isShown } = control;
  if (isShown) painters.push((settings) => made.classList.toggle('hidden', !isShown(settings)));
  return made;
}

function inputOf(control: Control): HTMLElement {
  const { key, name, choices } = control;
  const value = () => SelvoDiscord.read()[key];
  const choose = (chosen: unknown) => {
    store(key, chosen);
    announce();
  };
  if (isSwitch(control)) return switchOf(value, () => choose(!value()));
  if (!choices) return fieldOf(control);
  const { element, mark } = radioGroup(name, choices, choose);
  painters.push((settings) => mark(settings[key]));
  return element;
}

function switchOf(isOn: () => unknown, flip: () => void): HTMLElement {
  const button = switchButton(false, flip);
  painters.push(() => button.classList.toggle('active', Boolean(isOn())));
  return button;
}

function fieldOf({ key, name }: Control): HTMLElement {
  const input = make('input');
  input.ariaLabel = name;
  input.placeholder = String(DEFAULTS[key]);
  input.maxLength = LONGEST_LINE;
  input.spellcheck = false;
  input.addEventListener('input', () => {
    store(key, input.value);
    paint();
    clearTimeout(typing);
    typing = window.setTimeout(announce, TYPING_PAUSE_MS);
  });
  painters.push((settings) => {
    const stored = String(settings[key] ?? '');
    if (input.value !== stored) input.value = stored;
  });
  return make('div', 'field', input);
}

function store(key: keyof DiscordSettings, value: unknown): void {
  SelvoDiscord.write({ ...SelvoDiscord.read(), [key]: value });
}

function announce(): void {
  clearTimeout(typing);
  paint();
  emit('selvo:discord');
}

function paint(): void {
  const settings = SelvoDiscord.read();
  for (const painter of painters) painter(settings);
}
