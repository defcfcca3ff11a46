/** The size of the whole interface. */

import { chosen, get, reset, setText, whenChanged } from '../storage/settings';

/** 100 percent is a little smaller than the page's own measures. */
const BASE_ZOOM = 0.9;
/** Of the system's menu. */
const STEP = 10;

/** The scale's meaning changed once; the values that older versions stored by themselves go then. */
export function rebaseScale(): void {
  if (localStorage.getItem('plovik_scale_rebased_v2') === '1') return;
  localStorage.setItem('plovik_scale_rebased_v2', '1');
  if (chosen('uiScale') === 90) reset('uiScale');
  if (chosen('fontScale') === 95) reset('fontScale');
}

export function setUpScale(): void {
  apply(get('uiScale'));
  whenChanged(['uiScale'], () => requestAnimationFrame(() => apply(get('uiScale'))));
  window.hostAPI?.onInterfaceSize((change) => {
    // As a text, it is held within the sizes that there are.
    if (change) setText('uiScale', String(get('uiScale') + change * STEP));
    else reset('uiScale');
  });
}

function apply(percent: number): void {
  const zoom = Math.round(percent * BASE_ZOOM * 100) / 10000;
  document.documentElement.style.setProperty('--app-scale', String(zoom));
  if (window.hostAPI) window.hostAPI.setZoomFactor(zoom);
  else document.body.style.zoom = String(zoom);
}
