/** Frosted panels over what lies behind the page. */

import { byId } from '../../shell/elements';
import { get, whenChanged } from '../../shell/storage/settings';
import { showToast } from '../../shell/toasts';
import { Tm } from '../../shell/words';
import { currentUiAlpha, setUiAlpha } from './opacity';

/** Lets the glass show through an interface that was solid. */
const SEE_THROUGH = 60;

export function setUpGlass(): void {
  applyGlass();
  whenChanged(['glass', 'glassBlur'], applyGlass);
  whenChanged(['glass'], showGlassThrough);
}

function applyGlass(): void {
  const isOn = get('glass');
  document.body.classList.toggle('glass', isOn);
  document.documentElement.style.setProperty('--glass-blur', `${get('glassBlur')}px`);
  const slider = byId('slider-glass-blur', 'input');
  slider?.toggleAttribute('disabled', !isOn);
  slider?.closest('.setting-item')?.classList.toggle('is-disabled', !isOn);
}

function showGlassThrough(): void {
  if (!get('glass') || currentUiAlpha() < 100) return;
  setUiAlpha(SEE_THROUGH);
  showToast(Tm('Interface opacity set to 60% so the glass shows'));
}
