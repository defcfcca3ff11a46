/** The menu of a song, wherever its row stands. */

import { icon } from '../../shell/icons';
import { make } from '../../shell/widgets/make';
import { moveThroughMenu } from '../../shell/widgets/menu-keys';
import { I18N } from '../../shell/words';
import { isFavorite, toggleFavoriteTrack } from '../favorites/favorites';
import { addSongToQueue, playSongNext } from './queue-actions';
import { playRow } from './row-play';
import type { RowSong } from './track-row';

interface Item {
  label: string;
  icon: string;
  run: () => void;
}

const EDGE_PX = 8;

let menu: HTMLElement | null = null;
/** Had the focus before the menu opened. */
let opener: HTMLElement | null = null;

const addedItems: ((song: RowSong) => Item | null)[] = [];

/** For the floors above; null leaves the item out for that song. */
export function addSongMenuItem(itemFor: (song: RowSong) => Item | null): void {
  addedItems.push(itemFor);
}

export function openTrackContextMenu(x: number, y: number, song: RowSong): void {
  closeTrackContextMenu();
  menu = make('div', 'track-context-menu', ...itemsFor(song).map(buttonFor));
  menu.setAttribute('role', 'menu');
  menu.addEventListener('keydown', (event) => {
    if (event.key === 'Tab') closeTrackContextMenu();
    else if (menu) moveThroughMenu(menu, event);
  });
  document.body.append(menu);
  const { offsetWidth: width, offsetHeight: height } = menu;
  menu.style.left = `${Math.max(EDGE_PX, Math.min(x, window.innerWidth - width - EDGE_PX))}px`;
  menu.style.top = `${Math.max(EDGE_PX, Math.min(y, window.innerHeight - height - EDGE_PX))}px`;
  opener = document.activeElement instanceof HTMLElement ? document.activeElement : null;
  // Scrolling closes the menu.
  menu.querySelector('button')?.focus({ preventScroll: true });
}

export function closeTrackContextMenu(): void {
  if (!menu) return;
  if (menu.contains(document.activeElement) && opener?.isConnected) opener.focus({ preventScroll: true });
  menu.remove();
  menu = null;
}

function itemsFor(song: RowSong): Item[] {
  const { track } = song;
  const isOn = isFavorite(track);
  return [
    { label: 'Play', icon: 'play', run: () => playRow(song) },
    { label: 'Play next', icon: 'play-next', run: () => playSongNext(track) },
    { label: 'Add to queue', icon: 'queue', run: () => addSongToQueue(track) },
    {
      label: isOn ? 'Remove from favorites' : 'Add to favorites',
      icon: isOn ? 'heart-on' : 'heart',
      run: () => toggleFavoriteTrack(track),
    },
    ...addedItems.flatMap((itemFor) => itemFor(song) ?? []),
  ];
}

function buttonFor({ label, icon: name, run }: Item): HTMLElement {
  const text = make('span');
  I18N.text(text, label);
  const button = make('button', 'menu-item', icon(name), text);
  button.setAttribute('role', 'menuitem');
  button.addEventListener('click', (event) => {
    event.stopPropagation();
    closeTrackContextMenu();
    run();
  });
  return button;
}

/** Marked as used, so that it doesn't also start the song that lies under it. */
function closeByClick(event: MouseEvent): void {
  if (!menu) return;
  if (!event.composedPath().includes(menu)) event.preventDefault();
  closeTrackContextMenu();
}

export function setUpSongMenu(): void {
  document.addEventListener('click', closeByClick, true);
  document.addEventListener('scroll', closeTrackContextMenu, { capture: true, passive: true });
  window.addEventListener('blur', closeTrackContextMenu);
  window.addEventListener('resize', closeTrackContextMenu);
}
