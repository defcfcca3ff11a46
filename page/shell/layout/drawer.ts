/** The side drawer over the content: the playing song with its lyrics, or the queue. */

import { openDialogs } from '../dialogs';
import { byId, el } from '../elements';
import { emit } from '../events';
import { state } from '../state';

type DrawerTab = 'now' | 'queue';

export function openPanelDrawer(tab: DrawerTab = state.drawerTab): void {
  state.drawerTab = tab;
  state.isRightPanelOpen = true;
  syncDrawerUI();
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
  // Last: what fills the drawer has to measure itself.
  emit('plovik:drawer');
}

function mark(button: HTMLElement | null, on: boolean): void {
  button?.classList.toggle('active', on);
  button?.setAttribute('aria-expanded', String(on));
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
