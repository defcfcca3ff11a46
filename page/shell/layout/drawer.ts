/** The side drawer over the content: the playing song with its lyrics, or the queue. */

import { ROW_HEIGHT } from '../../library/songs/list-window';
import { renderQueueView } from '../../library/songs/play-views';
import { syncWakeLock } from '../../player/neighbours';
import { wakeRenderLoop } from '../../player/sound/render-loop';
import { openDialogs } from '../dialogs';
import { byId, el } from '../elements';
import { state } from '../state';

type DrawerTab = 'now' | 'queue';

export function openPanelDrawer(tab: DrawerTab = state.drawerTab): void {
  state.drawerTab = tab;
  state.isRightPanelOpen = true;
  // Shown first: the list draws only the rows in sight and has to measure itself.
  syncDrawerUI();
  if (tab !== 'queue') return;
  renderQueueView();
  scrollToCurrentSong();
}

export function closePanelDrawer(): void {
  state.isRightPanelOpen = false;
  syncDrawerUI();
}

export function togglePanelDrawer(tab: DrawerTab): void {
  if (state.isRightPanelOpen && state.drawerTab === tab) closePanelDrawer();
  else openPanelDrawer(tab);
}

function syncDrawerUI(): void {
  const { isRightPanelOpen: open, drawerTab } = state;
  // A paused song has no frames running that would draw what comes in sight.
  if (open) wakeRenderLoop();
  el.rightPanel?.classList.toggle('hidden', !open);
  for (const tab of tabs()) {
    const current = tab.dataset.drawerTab === drawerTab;
    tab.classList.toggle('active', current);
    tab.setAttribute('aria-selected', String(current));
  }
  byId('drawer-now')?.classList.toggle('hidden', drawerTab !== 'now');
  byId('drawer-queue')?.classList.toggle('hidden', drawerTab !== 'queue');
  mark(el.btnToggleLyricsPanel, open && drawerTab === 'now');
  mark(byId('btn-toggle-queue'), open && drawerTab === 'queue');
  syncWakeLock();
}

function mark(button: HTMLElement | null, on: boolean): void {
  button?.classList.toggle('active', on);
  button?.setAttribute('aria-expanded', String(on));
}

/** Songs already played stay above the current one. */
function scrollToCurrentSong(): void {
  const pane = byId('drawer-queue');
  const list = el.queueTracksList;
  if (!pane || !list || state.queueIndex <= 0) return;
  const listTop = list.getBoundingClientRect().top - pane.getBoundingClientRect().top + pane.scrollTop;
  pane.scrollTop = listTop + state.queueIndex * ROW_HEIGHT;
}

function tabs(): NodeListOf<HTMLElement> {
  return document.querySelectorAll('.drawer-tab[data-drawer-tab]');
}

export function setUpDrawer(): void {
  el.btnToggleLyricsPanel?.addEventListener('click', () => togglePanelDrawer('now'));
  byId('btn-toggle-queue')?.addEventListener('click', () => togglePanelDrawer('queue'));
  el.btnCloseRightPanel?.addEventListener('click', closePanelDrawer);
  for (const tab of tabs()) {
    tab.addEventListener('click', () => openPanelDrawer(tab.dataset.drawerTab as DrawerTab));
  }
  document.addEventListener('keydown', (event) => {
    if (event.key !== 'Escape' || !state.isRightPanelOpen || openDialogs().length) return;
    // Whoever has a nearer use for the key claims it first.
    setTimeout(() => !event.defaultPrevented && closePanelDrawer());
  });
  syncDrawerUI();
}
