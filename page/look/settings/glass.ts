/** Frosted panels over what lies behind the page. */

import { getAdv, readWhole } from '../../shell/base';
import { byId } from '../../shell/elements';
import { whenReloaded } from '../../shell/storage/reload';
import { showToast } from '../../shell/toasts';
import { Tm } from '../../shell/words';
import { updateCustomBg } from '../backgrounds/custom-background';
import { clamp } from '../colours/colour';
import { currentUiAlpha, setUiAlpha } from './opacity';

const KEY = 'plovik_glass_blur';
const DEFAULT_PX = 16;
/** Lets the glass show through an interface that was solid. */
const SEE_THROUGH = 60;

export function applyGlass(): void {
  const isOn = getAdv('glass_blur', false);
  const strength = clamp(readWhole(KEY, 0) || DEFAULT_PX, 4, 40);
  document.body.classList.toggle('glass', isOn);
  document.documentElement.style.setProperty('--glass-blur', `${strength}px`);
  byId('val-glass-blur')?.replaceChildren(`${strength}px`);
  updateCustomBg();
  const slider = byId('slider-glass-blur', 'input');
  if (!slider) return;
  slider.value = String(strength);
  slider.disabled = !isOn;
  slider.closest('.setting-item')?.classList.toggle('is-disabled', !isOn);
}

export function showGlassThrough(): void {
  if (currentUiAlpha() < 100) return;
  setUiAlpha(SEE_THROUGH);
  showToast(Tm('Interface opacity set to 60% so the glass shows'));
}

export function setUpGlass(): void {
  applyGlass();
  whenReloaded([KEY], applyGlass);
  const slider = byId('slider-glass-blur', 'input');
  slider?.addEventListener('input', () => {
    localStorage.setItem(KEY, slider.value);
    applyGlass();
  });
}
