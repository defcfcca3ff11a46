/** Where the listener gives the page a background of their own, and says how much of it shows. */

import { pickOwnMedia } from '../../shell/covers/own-media';
import { byId } from '../../shell/elements';
import { customBackground, keepCustomBackground, updateCustomBg } from '../backgrounds/custom-background';
import { onBackgroundChanged } from '../backgrounds/lowered-opacity';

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
  for (const id of ['slider-bg-opacity', 'slider-bg-blur']) {
    const slider = byId(id, 'input');
    slider?.toggleAttribute('disabled', !hasBackground);
    slider?.closest('.setting-item')?.classList.toggle('is-disabled', !hasBackground);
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
}
