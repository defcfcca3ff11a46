/** The card of the home's rows and of every grid: a sleeve with a title under it. */

import { icon } from '../../shell/icons';
import { actAsButton } from '../../shell/widgets/act-as-button';
import { make } from '../../shell/widgets/make';
import { showName } from '../../shell/widgets/show-name';

interface HomeCard {
  /** The picture; a note stands in for a missing one. */
  cover: HTMLImageElement | null;
  title: string;
  sub: string;
  onClick: () => void;
}

export function homeCard({ cover, title, sub, onClick }: HomeCard): HTMLElement {
  const art = make('span', cover ? 'sp-card-art' : 'sp-card-art art-none', cover ?? icon('note'));
  const play = make('span', 'sp-card-play', icon('play'));
  play.setAttribute('aria-hidden', 'true');
  const [name, line] = [make('div', 'sp-card-title'), make('div', 'sp-card-sub')];
  showName(name, title, 'Untitled');
  showName(line, sub);
  name.title = title;
  const card = make('div', 'sp-card mix-card', art, play, make('div', 'sp-card-text', name, line));
  actAsButton(card, onClick);
  return card;
}
