/** The stored look that the page must have before anybody sees it. */

import { follow } from '../shell/storage/settings';
import { applyUiOpacity } from './settings/opacity';
import { applyBannerLook } from './song-art/banner-look';
import { updateThemeFromState } from './theme';

export function applyStartSettings(): void {
  follow('reduceMotion', (isOn) => {
    document.documentElement.classList.toggle('force-reduced-motion', isOn);
  });
  applyBannerLook();
  applyUiOpacity();
  updateThemeFromState();
}
