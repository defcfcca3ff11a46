/** The drawer's two looks: a small cover above the lyrics, or the cover alone. */

import { byId, el } from '../../shell/elements';
import { get } from '../../shell/storage/settings';
import { I18N, type OwnText } from '../../shell/words';

const SLIDE = { duration: 380, easing: 'cubic-bezier(0.2, 0, 0, 1)' };

export function setLyricsEmpty(isEmpty: boolean): void {
  const panel = el.rightPanel;
  if (!panel || panel.classList.contains('lyrics-empty') === isEmpty) return;
  flipAnimate(el.coverContainer, () => panel.classList.toggle('lyrics-empty', isEmpty));
}

/** A quiet word beside the buttons on why there are no lines. */
export function setLyricsStatus(text: OwnText): void {
  I18N.text(byId('lyrics-status'), text);
}

/** Makes the change, and lets the element glide from its old place and size to its new ones. */
export function flipAnimate(element: HTMLElement | null, change: () => void): void {
  const before = element?.getBoundingClientRect();
  change();
  const after = element?.getBoundingClientRect();
  if (!before?.width || !after?.width || get('reduceMotion')) return;
  // In percent, which the page's zoom leaves alone.
  const x = (100 * (before.x - after.x)) / after.width;
  const y = (100 * (before.y - after.y)) / after.height;
  const transform = [`translate(${x}%, ${y}%) scale(${before.width / after.width})`, 'none'];
  element?.animate({ transform, transformOrigin: ['0 0', '0 0'] }, SLIDE);
}
