/** The home's one line about other devices: the invitation to sync, or a song to go on with. */

import { byId } from '../../shell/elements';
import { pillButton } from '../../shell/settings/rows';
import { make } from '../../shell/widgets/make';
import { type Words, worded } from '../../shell/widgets/worded';
import { Tm } from '../../shell/words';

interface HomeNote {
  art: HTMLElement;
  title: Words;
  hint: Words;
  action: { label: Words; run(): void };
  dismiss(): void;
}

/** Null takes the note with this id away. */
export function showHomeNote(id: string, note: HomeNote | null): void {
  const section = byId('section-sync-invite');
  document.getElementById(id)?.remove();
  if (note) section?.append(Object.assign(draw(note), { id }));
  section?.classList.toggle('hidden', !section.hasChildNodes());
}

function draw({ art, title, hint, action, dismiss }: HomeNote): HTMLElement {
  const text = make('div', 'home-note-text', worded(make('h2'), title), worded(make('p'), hint));
  return make(
    'div',
    'home-note',
    art,
    text,
    pillButton(action.label, action.run),
    pillButton(Tm('Dismiss'), dismiss, 'text-btn'),
  );
}
