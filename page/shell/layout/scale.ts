/** The size of the whole interface. */

import { el } from '../elements';
import { state } from '../state';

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

export function setUpScale(): void {
  const slider = el.sliderScale;
  if (!slider) return;
  slider.value = String(state.uiScale);
  const label = () => el.valScale?.replaceChildren(`${slider.value}%`);
  label();
  slider.addEventListener('input', label);
  // Only when let go: the slider would move away under the pointer.
  slider.addEventListener('change', () => {
    state.uiScale = Number(slider.value);
    localStorage.setItem('varnoli_ui_scale', slider.value);
    requestAnimationFrame(() => applyScale(state.uiScale));
  });
}
