/** While the colours follow the album, its cover lies blurred behind the whole page. */

import { getAdv } from '../../shell/base';
import { byId } from '../../shell/elements';
import { state } from '../../shell/state';
import { whenReloaded } from '../../shell/storage/reload';

const KEY = 'plovik_cover_bg_brightness';
const DEFAULT_BRIGHTNESS = 45;

/** The cover asked for last, on its way or on show; none after one that failed. */
let asked: string | null = null;

/** A look of the listener's own choice is never covered. */
export function setCoverBg(address: string): void {
  const wanted = getAdv('cover_bg') && state.themeMode === 'auto' ? address : '';
  document.body.classList.toggle('cover-bg-on', wanted !== '');
  if (wanted === asked) return;
  asked = wanted;
  if (!wanted) {
    for (const layer of layers()) layer.classList.remove('on');
    return;
  }
  const image = new Image();
  image.src = wanted;
  image.decode().then(
    () => asked === wanted && bringUp(wanted),
    () => {
      if (asked === wanted) asked = null;
    },
  );
}

/** How much of the cover shows, from 0 to 1. */
export function coverBackgroundShare(): number {
  return document.body.classList.contains('cover-bg-on') ? brightness() / 100 : 0;
}

/** Two layers take turns, so that one cover fades into the next. */
function bringUp(address: string): void {
  const all = layers();
  const next = all.find((layer) => !layer.classList.contains('on')) ?? all[0];
  if (next) next.style.backgroundImage = `url("${CSS.escape(address)}")`;
  for (const layer of all) layer.classList.toggle('on', layer === next);
}

function layers(): HTMLElement[] {
  return [...document.querySelectorAll<HTMLElement>('.cover-bg-layer')];
}

function brightness(): number {
  const stored = Number.parseInt(localStorage.getItem(KEY) ?? '', 10);
  return Number.isNaN(stored) ? DEFAULT_BRIGHTNESS : stored;
}

/** `repaint` lets the texts follow the new ground. */
export function setUpCoverBackground(repaint: () => void): void {
  const slider = byId('slider-cover-bg-brightness', 'input');
  const show = () => {
    const value = brightness();
    if (slider) slider.value = String(value);
    byId('val-cover-bg-brightness')?.replaceChildren(`${value}%`);
    document.documentElement.style.setProperty('--cover-bg-brightness', String(value / 100));
  };
  const follow = () => {
    show();
    repaint();
  };
  show();
  whenReloaded([KEY], follow);
  slider?.addEventListener('input', () => {
    localStorage.setItem(KEY, slider.value);
    follow();
  });
}
