/** Where the listener gives the page a background of their own, and says how much of it shows. */

import { pickOwnMedia } from '../../shell/covers/own-media';
import { byId } from '../../shell/elements';
import {
  backgroundSetting,
  customBackground,
  keepCustomBackground,
  updateCustomBg,
} from '../backgrounds/custom-background';
import { onBackgroundChanged } from '../backgrounds/lowered-opacity';
import { updateThemeFromState } from '../theme';

const SLIDERS = [
  ['opacity', '%'],
  ['blur', 'px'],
] as const;

/** An empty address takes the background away. */
export function setCustomBackground(address: string): void {
  keepCustomBackground(address);
  refreshBackground();
  onBackgroundChanged('custom', address !== '');
}

/** Shows what is stored. */
export function refreshBackground(): void {
  showControls();
  updateCustomBg();
}

function showControls(): void {
  const hasBackground = customBackground() !== '';
  byId('btn-remove-custom-bg')?.toggleAttribute('disabled', !hasBackground);
  for (const [name, unit] of SLIDERS) {
    const value = String(backgroundSetting(name));
    byId(`val-bg-${name}`)?.replaceChildren(value + unit);
    const slider = byId(`slider-bg-${name}`, 'input');
    if (!slider) continue;
    slider.value = value;
    slider.disabled = !hasBackground;
    slider.closest('.setting-item')?.classList.toggle('is-disabled', !hasBackground);
  }
}

async function chooseBackground(): Promise<void> {
  const address = await pickOwnMedia();
  if (address) setCustomBackground(address);
}

export function setUpBackgroundSettings(): void {
  showControls();
  byId('btn-choose-custom-bg')?.addEventListener('click', () => void chooseBackground());
  byId('btn-remove-custom-bg')?.addEventListener('click', () => setCustomBackground(''));
  for (const [name] of SLIDERS) {
    const slider = byId(`slider-bg-${name}`, 'input');
    slider?.addEventListener('input', () => {
      localStorage.setItem(`plovik_bg_${name}`, slider.value);
      refreshBackground();
      if (name === 'opacity') updateThemeFromState();
    });
  }
}
