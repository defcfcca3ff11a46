import { cardThumb } from '../../shell/covers/cover-sizes';
import { emit } from '../../shell/events';
import { icon } from '../../shell/icons';
import { actAsButton } from '../../shell/widgets/act-as-button';
import { make } from '../../shell/widgets/make';
import { picture } from '../../shell/widgets/picture';
import { showName } from '../../shell/widgets/show-name';

interface CardArtist {
  name: string;
  id?: string | undefined;
  avatar: string;
}

/** A round portrait that opens the artist's page; `under` stands below the name. */
export function artistCard({ name, id, avatar }: CardArtist, ...under: HTMLElement[]): HTMLElement {
  const portrait = avatar
    ? make('span', 'artist-pic', picture(cardThumb(avatar), 'hide'))
    : make('span', 'artist-pic art-none', icon('person'));
  const label = make('span', 'artist-name');
  showName(label, name);
  label.title = name;
  const card = make('div', 'artist-card', portrait, label, ...under);
  actAsButton(card, () => emit('plovik:open-artist', { name, id }));
  return card;
}
