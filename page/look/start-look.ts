/** The stored look that the page must have before anybody sees it. */

import { readWhole } from '../shell/base';
import { applyUiOpacity } from './settings/opacity';
import { applyReducedMotionSetting } from './settings/reduced-motion';
import { updateThemeFromState } from './theme';

export function applyStartSettings(): void {
  applyReducedMotionSetting();
  applyBanner();
  applyUiOpacity();
  updateThemeFromState();
}

/** Of the song's banner, which lies behind the karaoke view. */
function applyBanner(): void {
  const fade = `${readWhole('plovik_banner_fade', 38)}%`;
  setVariable('--banner-blur', `${readWhole('plovik_banner_blur', 3)}px`);
  setVariable('--banner-opacity', String(readWhole('plovik_banner_opacity', 100) / 100));
  setVariable('--banner-fade-base', fade);
  setVariable('--banner-fade-end', fade);
}

function setVariable(name: string, value: string): void {
  document.documentElement.style.setProperty(name, value);
}
