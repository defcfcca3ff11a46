/** The switch in Settings, Storage, that stops the measure for this profile on this device. */

import { settingsSection } from '../../shell/settings/categories';
import { make } from '../../shell/widgets/make';
import { timeWhatPlays } from './listening-time';
import { cutPeriod } from './on-screen';
import { isOptedOut, setOptedOut } from './queue';
import { tellHost } from './sending';

const NAME = 'Ne pas mesurer cet appareil';
const HINT =
  "Selvo compte, sans publicité ni revente, les pages vues et le temps passé, pour s'améliorer. Activé, plus rien n'est envoyé pour la mesure d'audience (les récaps de ton compte se règlent dans « Ne pas compter » de tes récaps).";

export function mountOptOut(): void {
  const button = make('button', 'effect-switch-btn', make('span', 'effect-switch-thumb'));
  button.id = 'btn-audience-off';
  button.setAttribute('aria-label', NAME);
  const paint = () => button.classList.toggle('active', isOptedOut());
  paint();
  button.addEventListener('click', () => {
    // The time that passed while opted out must not be told afterwards.
    cutPeriod();
    setOptedOut(!isOptedOut());
    timeWhatPlays();
    tellHost();
    paint();
  });

  const text = make(
    'div',
    'setting-text',
    make('div', 'setting-name', NAME),
    make('div', 'setting-hint', HINT),
  );
  const title = make('h3', 'settings-group-title', "Mesure d'audience");
  const group = make('div', 'm3-group', make('div', 'setting-item', text, button));
  for (const part of [title, group]) {
    part.dataset.noI18n = '';
    part.lang = 'fr';
  }
  settingsSection('storage')?.append(title, group);
}
