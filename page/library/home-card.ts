/** The card of the home's rows and of every grid: a sleeve with a title under it. */

import { showName } from '../player/song-text';
import { icon } from '../shell/icons';
import { make } from './make';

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

/** For what isn't a button to the browser. One that acted before does the new thing from now on. */
export function actAsButton(element: HTMLElement, run: () => void): void {
  element.setAttribute('role', 'button');
  element.tabIndex = 0;
  element.onclick = run;
  element.onkeydown = (event) => {
    const isPress = event.key === 'Enter' || event.key === ' ';
    if (!isPress || event.defaultPrevented || event.target !== element) return;
    event.preventDefault();
    run();
  };
}
