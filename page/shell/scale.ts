/** The size of the whole interface. */

import { el } from './elements';
import { state } from './state';

/** 100 percent is a little smaller than the page's own measures. */
const BASE_ZOOM = 0.9;

/** The scale's meaning changed once; the values that older versions stored by themselves go then. */
export function rebaseScale(): void {
  if (localStorage.getItem('plovik_scale_rebased_v2') === '1') return;
  localStorage.setItem('plovik_scale_rebased_v2', '1');
  if (localStorage.getItem('varnoli_ui_scale') === '90') localStorage.removeItem('varnoli_ui_scale');
  if (localStorage.getItem('plovik_font_scale') === '95') localStorage.removeItem('plovik_font_scale');
}

export function applyScale(percent: number): void {
  const zoom = Math.round(percent * BASE_ZOOM * 100) / 10000;
  document.documentElement.style.setProperty('--app-scale', String(zoom));
  if (window.hostAPI) window.hostAPI.setZoomFactor(zoom);
  else document.body.style.zoom = String(zoom);
}

/** The slider itself belongs to the look settings. */
export function showScale(): void {
  if (el.sliderScale) el.sliderScale.value = String(state.uiScale);
  if (el.valScale) el.valScale.textContent = `${state.uiScale}%`;
}
