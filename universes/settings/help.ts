/** Help lives on the film website: the rail's item and the Settings category "Aide" lead there. */

import { byId } from '../../page/shell/elements';
import { addSettingsCategory } from '../../page/shell/settings/categories';
import { pillButton, settingGroup, settingRow } from '../../page/shell/settings/rows';
import { isSetUp, openFilmPage } from '../universes';

const MUSIC_TIPS = '/aide/musique';

export function setUpHelp(): void {
  if (!isSetUp('film')) return;
  const item = byId('nav-help');
  item?.classList.remove('hidden');
  item?.addEventListener('click', () => void openFilmPage(MUSIC_TIPS));

  const section = addSettingsCategory({ id: 'help', label: 'Aide', icon: 'help' });
  section.lang = 'fr';
  section.append(
    ...settingGroup(
      'Sur le site de Selvo',
      pageRow(
        'Centre d’aide',
        'Les réponses aux questions sur ton compte, les films et l’application',
        '/aide',
      ),
      pageRow('Astuces pour la musique', 'Pour tirer le meilleur de Selvo Music', MUSIC_TIPS),
    ),
  );
}

function pageRow(name: string, hint: string, page: string): HTMLElement {
  const button = pillButton('Ouvrir', () => void openFilmPage(page));
  button.ariaLabel = `Ouvrir : ${name}`;
  return settingRow(name, hint, button);
}
