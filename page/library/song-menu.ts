/** The menu of a song, wherever its row stands. */

import { openDownloadModal } from '../imports/download-dialog';
import { icon } from '../shell/icons';
import { I18N } from '../shell/words';
import { isFavorite, toggleFavoriteTrack } from './favorites';
import { make } from './make';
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

export function openTrackContextMenu(x: number, y: number, song: RowSong): void {
  closeTrackContextMenu();
  menu = make('div', 'track-context-menu', ...itemsFor(song).map(buttonFor));
  menu.setAttribute('role', 'menu');
  menu.addEventListener('keydown', moveFocus);
  document.body.append(menu);
  const { offsetWidth: width, offsetHeight: height } = menu;
  menu.style.left = `${Math.max(EDGE_PX, Math.min(x, window.innerWidth - width - EDGE_PX))}px`;
  menu.style.top = `${Math.max(EDGE_PX, Math.min(y, window.innerHeight - height - EDGE_PX))}px`;
  opener = document.activeElement instanceof HTMLElement ? document.activeElement : null;
  focusItem(0);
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
    ...(track.platform === 'local'
      ? []
      : [{ label: 'Download…', icon: 'download', run: () => openDownloadModal(track) }]),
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

function moveFocus(event: KeyboardEvent): void {
  const items = [...(menu?.children ?? [])];
  const index = items.indexOf(document.activeElement ?? document.body);
  const targets: Record<string, number> = {
    ArrowDown: (index + 1) % items.length,
    ArrowUp: (index - 1 + items.length) % items.length,
    Home: 0,
    End: items.length - 1,
  };
  const target = targets[event.key];
  if (event.key === 'Tab') closeTrackContextMenu();
  if (target === undefined) return;
  event.preventDefault();
  focusItem(target);
}

function focusItem(index: number): void {
  const item = menu?.children[index];
  // Scrolling closes the menu.
  if (item instanceof HTMLElement) item.focus({ preventScroll: true });
}

export function setUpSongMenu(): void {
  // Ahead of the click's own work, which may be to open another one.
  document.addEventListener('click', closeTrackContextMenu, true);
  document.addEventListener('keydown', ({ key }) => key === 'Escape' && closeTrackContextMenu());
  document.addEventListener('scroll', closeTrackContextMenu, { capture: true, passive: true });
  window.addEventListener('blur', closeTrackContextMenu);
  window.addEventListener('resize', closeTrackContextMenu);
}
