/** Text size, corners, and the place of the search box. */

import { byId, el } from '../../shell/elements';
import { whenReloaded } from '../../shell/storage/reload';
import { I18N } from '../../shell/words';
import { wireSettingDropdown } from './setting-dropdown';

const SEARCH_PLACES = ['left', 'middle', 'right'];
const SEARCH_KEY = 'plovik_search_pos';
const DEFAULT_CORNER = 16;
const RESIZED_AFTER_MS = 120;

function applyFontScale(percent: number): void {
  if (el.sliderFontScale) el.sliderFontScale.value = String(percent);
  el.valFontScale?.replaceChildren(`${percent}%`);
  setVariable('--font-scale', String((percent / 100) * 0.95 * 1.25));
}

function applyCornerRadius(radius: number): void {
  if (el.sliderCornerRadius) el.sliderCornerRadius.value = String(radius);
  I18N.text(el.valCornerRadius, radius === DEFAULT_CORNER ? 'Default' : `${radius}px`);
  setVariable('--md-shape-corner-l', `${radius}px`);
  setVariable('--md-shape-corner-m', `${Math.max(0, radius - 4)}px`);
}

export function setUpLayoutSettings(): void {
  wireSlider(el.sliderFontScale, 'plovik_font_scale', 100, applyFontScale);
  wireSlider(el.sliderCornerRadius, 'plovik_corner_radius', DEFAULT_CORNER, applyCornerRadius);
  wireSettingDropdown({
    name: 'search-pos',
    key: SEARCH_KEY,
    fallback: 'middle',
    onPick: placeSearchBox,
  });
  placeSearchBox(localStorage.getItem(SEARCH_KEY) ?? '');
  holdSearchBoxWhileResizing();
}

function wireSlider(
  slider: HTMLInputElement | null,
  key: string,
  initial: number,
  apply: (value: number) => void,
): void {
  if (!slider) return;
  const applyStored = () => {
    // What the slider can't show, nobody could set right with it.
    const stored = Number.parseInt(localStorage.getItem(key) ?? '', 10);
    apply(stored >= Number(slider.min) && stored <= Number(slider.max) ? stored : initial);
  };
  applyStored();
  whenReloaded([key], applyStored);
  slider.addEventListener('input', () => {
    apply(Number(slider.value));
    localStorage.setItem(key, slider.value);
  });
}

function placeSearchBox(wanted: string): void {
  const place = SEARCH_PLACES.includes(wanted) ? wanted : 'middle';
  for (const one of SEARCH_PLACES) byId('top-nav')?.classList.toggle(`search-pos-${one}`, one === place);
}

/** It would swim after the window's edge. */
function holdSearchBoxWhileResizing(): void {
  let timer = 0;
  window.addEventListener('resize', () => {
    document.body.classList.add('is-window-resizing');
    clearTimeout(timer);
    timer = window.setTimeout(() => document.body.classList.remove('is-window-resizing'), RESIZED_AFTER_MS);
  });
}

function setVariable(name: string, value: string): void {
  document.documentElement.style.setProperty(name, value);
}
