/** The window's own buttons, which the page draws since the window has no frame. */

import { el } from '../elements';

export function setUpWindowButtons(): void {
  el.btnMinimize?.addEventListener('click', () => window.hostAPI?.minimizeWindow());
  el.btnMaximize?.addEventListener('click', () => window.hostAPI?.maximizeWindow());
  el.btnClose?.addEventListener('click', () => window.hostAPI?.closeWindow());
}

/** Only inner panes scroll; focus or a search could otherwise push the whole window away. */
export function keepWindowUnscrolled(): void {
  window.addEventListener('scroll', () => {
    if (window.scrollX || window.scrollY) window.scrollTo(0, 0);
  });
}
