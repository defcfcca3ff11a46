/** How much the panels, and the texts, let through of what lies behind them. */

import { byId } from '../../shell/elements';
import { state } from '../../shell/state';
import { whenReloaded } from '../../shell/storage/reload';
import { clamp } from '../colours/colour';
import type { Mode } from '../colours/palette';

interface Opacity {
  key: string;
  /** As in "slider-ui-alpha". */
  name: string;
  min: number;
  initial: number;
}

export const THINNEST_UI = 20;

const UI: Opacity = { key: 'plovik_ui_alpha', name: 'ui-alpha', min: THINNEST_UI, initial: 20 };
const TEXT: Opacity = { key: 'plovik_text_alpha', name: 'text-alpha', min: 1, initial: 100 };

/** What the light look found and set, to put it back when the page turns dark again. */
const BEFORE_LIGHT = 'plovik_ui_alpha_light_prev';
const SET_BY_LIGHT = 'plovik_ui_alpha_light_auto';

let lastMode: Mode | null = null;
let repaint = () => {};

/** The stored values, before the first paint. */
export function applyUiOpacity(): void {
  for (const opacity of [UI, TEXT]) showStored(opacity);
}

/** `followGround` lets the texts follow what now shows through. */
export function setUpOpacity(followGround: () => void): void {
  repaint = followGround;
  for (const opacity of [UI, TEXT]) {
    const slider = sliderOf(opacity);
    const set = (percent: number) => (opacity === UI ? setUiAlpha(percent) : setOpacity(opacity, percent));
    slider?.addEventListener('input', () => set(Number(slider.value)));
    byId(`btn-reset-${opacity.name}`)?.addEventListener('click', () => set(100));
  }
  whenReloaded([TEXT.key], () => showStored(TEXT));
  whenReloaded([UI.key], takeUiAlpha);
}

/** Another device's. It was chosen for the mode that comes with it, so the page takes both as it does at a start. */
function takeUiAlpha(): void {
  // There it goes solid and back with every light cover, which is nothing to the covers here.
  if (state.themeMode === 'auto') return;
  showStored(UI);
  lastMode = null;
  repaint();
}

/** The one way to change the interface's opacity for the listener. */
export function setUiAlpha(percent: number): void {
  setOpacity(UI, percent);
  repaint();
}

/** As it stands on its slider. */
export function currentUiAlpha(): number {
  return Number(sliderOf(UI)?.value);
}

/** See-through panels read badly on a light page: it goes solid while it is light, then back. */
export function followMode(mode: Mode): void {
  const before = lastMode;
  lastMode = mode;
  if (before === mode || !sliderOf(UI)) return;
  if (mode === 'dark') endSolid();
  // A page that opens light keeps what the listener once chose for it.
  else if (before ? currentUiAlpha() < 100 : localStorage.getItem(UI.key) === null) goSolid();
}

function goSolid(): void {
  localStorage.setItem(BEFORE_LIGHT, String(currentUiAlpha()));
  localStorage.setItem(SET_BY_LIGHT, '100');
  setOpacity(UI, 100);
}

/** The page may have turned dark while it was closed, by a ready-made look. */
function endSolid(): void {
  const previous = localStorage.getItem(BEFORE_LIGHT);
  const isUntouched = localStorage.getItem(SET_BY_LIGHT) === String(currentUiAlpha());
  if (previous !== null && isUntouched) setOpacity(UI, Number(previous));
  localStorage.removeItem(BEFORE_LIGHT);
  localStorage.removeItem(SET_BY_LIGHT);
}

function setOpacity(opacity: Opacity, percent: number): void {
  localStorage.setItem(opacity.key, String(show(opacity, percent)));
}

function showStored(opacity: Opacity): void {
  const stored = localStorage.getItem(opacity.key);
  show(opacity, stored === null ? opacity.initial : Number.parseInt(stored, 10));
}

/** Answers the value in force: nothing readable, and nothing at all, mean fully opaque. */
function show(opacity: Opacity, percent: number): number {
  const value = clamp(Math.trunc(percent) || 100, opacity.min, 100);
  const slider = sliderOf(opacity);
  if (slider) slider.value = String(value);
  byId(`val-${opacity.name}`)?.replaceChildren(`${value}%`);
  document.documentElement.style.setProperty(`--${opacity.name}`, `${value}%`);
  return value;
}

function sliderOf({ name }: Opacity): HTMLInputElement | null {
  return byId(`slider-${name}`, 'input');
}
