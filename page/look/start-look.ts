/** The stored look that the page must have before anybody sees it. */

import { applyUiOpacity } from './settings/opacity';
import { applyReducedMotionSetting } from './settings/reduced-motion';
import { applyBannerLook } from './song-art/banner-look';
import { updateThemeFromState } from './theme';

export function applyStartSettings(): void {
  applyReducedMotionSetting();
  applyBannerLook();
  applyUiOpacity();
  updateThemeFromState();
}
