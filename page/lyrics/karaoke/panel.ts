/** The settings panel opens with its gear, or for as long as the pointer visits the window's top edge. */

import { byId } from '../../shell/elements';
import { setUpDropdown } from '../../shell/widgets/dropdown';
import { holdTvIdleTimer } from './idle';

/** Time for the pointer to get from the edge to the panel. */
const LINGER_MS = 320;

let isOpenedByHover = false;
let lingerTimer = 0;
export let closeFontMenu = () => {};

export function isTvkPanelOpen(): boolean {
  return byId('tvk-panel')?.classList.contains('open') === true;
}

export function closeTvkPanel(): void {
  closeFontMenu();
  // The focus would be lost with the panel.
  if (byId('tvk-panel')?.contains(document.activeElement)) byId('btn-tvk-settings')?.focus();
  markOpen(false);
}

function markOpen(isOpen: boolean): void {
  clearTimeout(lingerTimer);
  isOpenedByHover = false;
  byId('tvk-panel')?.classList.toggle('open', isOpen);
  byId('btn-tvk-settings')?.classList.toggle('open', isOpen);
  byId('btn-tvk-settings')?.setAttribute('aria-expanded', String(isOpen));
  holdTvIdleTimer(isOpen);
}

export function setUpPanel(): void {
  closeFontMenu = setUpDropdown('tvk-font');
  // The way to the gear often leads along the edge: a panel that opened there is kept, not closed.
  byId('btn-tvk-settings')?.addEventListener('click', () =>
    isTvkPanelOpen() && !isOpenedByHover ? closeTvkPanel() : markOpen(true),
  );
  document.addEventListener('click', ({ target }) => {
    const isOutside = target instanceof Element && !target.closest('#tvk-panel, #btn-tvk-settings');
    if (isOutside && isTvkPanelOpen()) closeTvkPanel();
  });
  setupTvkTopHover();
}

function setupTvkTopHover(): void {
  const zone = byId('tvk-top-hover');
  zone?.addEventListener('pointerenter', ({ pointerType }) => {
    if (pointerType === 'touch' || isTvkPanelOpen()) return;
    markOpen(true);
    isOpenedByHover = true;
  });
  for (const place of [zone, byId('tvk-panel')]) {
    place?.addEventListener('pointerenter', () => clearTimeout(lingerTimer));
    place?.addEventListener('pointerleave', closeSoon);
  }
}

function closeSoon(): void {
  clearTimeout(lingerTimer);
  if (!isOpenedByHover) return;
  lingerTimer = window.setTimeout(() => {
    if (!byId('tvk-font-dropdown')?.classList.contains('open')) closeTvkPanel();
  }, LINGER_MS);
}
