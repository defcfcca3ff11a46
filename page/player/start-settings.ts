/** A few stored looks that the page must have before anybody sees it. Their controls live elsewhere. */

import { el } from '../shell/elements';
import { state } from '../shell/state';
import {
  applyBannerFit,
  applyReducedMotionSetting,
  applyUiOpacity,
  updateThemeFromState,
} from './neighbours';

const DEFAULT_CORNER = '16';

export function applyStartSettings(): void {
  applyFontScale(stored('plovik_font_scale', '100'));
  applyCornerRadius(stored('plovik_corner_radius', DEFAULT_CORNER));
  applyReducedMotionSetting();
  applyBanner();
  applyUiOpacity();
  updateThemeFromState();
  if (state.themeMode !== 'auto') showLookSliders();
}

function applyFontScale(text: string): void {
  const percent = Number.parseInt(text, 10) || 100;
  if (el.sliderFontScale) el.sliderFontScale.value = String(percent);
  if (el.valFontScale) el.valFontScale.textContent = `${percent}%`;
  setVariable('--font-scale', String((percent / 100) * 0.95 * 1.25));
}

function applyCornerRadius(text: string): void {
  const radius = wholeOr(text, DEFAULT_CORNER);
  if (el.sliderCornerRadius) el.sliderCornerRadius.value = String(radius);
  if (el.valCornerRadius)
    el.valCornerRadius.textContent = text === DEFAULT_CORNER ? 'Default' : `${radius}px`;
  setVariable('--md-shape-corner-l', `${radius}px`);
  setVariable('--md-shape-corner-m', `${Math.max(0, radius - 4)}px`);
}

/** Of the song's banner, which softens the karaoke view too. */
function applyBanner(): void {
  const fade = `${wholeOr(stored('plovik_banner_fade', '38'), '38')}%`;
  setVariable('--banner-blur', `${wholeOr(stored('plovik_banner_blur', '3'), '3')}px`);
  setVariable('--banner-opacity', String(wholeOr(stored('plovik_banner_opacity', '100'), '100') / 100));
  setVariable('--banner-fade-base', fade);
  setVariable('--banner-fade-end', fade);
  applyBannerFit(stored('plovik_banner_fit', 'zoom'));
}

function showLookSliders(): void {
  const { themeIntensity, themeBrightness } = state;
  if (el.sliderIntensity) el.sliderIntensity.value = String(themeIntensity);
  if (el.sliderBrightness) el.sliderBrightness.value = String(themeBrightness);
  if (el.valIntensity) el.valIntensity.textContent = `${themeIntensity}%`;
  if (el.valBrightness) el.valBrightness.textContent = `${themeBrightness}%`;
}

function stored(key: string, fallback: string): string {
  return localStorage.getItem(key) ?? fallback;
}

/** A stored 0 is a choice, not a missing value. */
function wholeOr(text: string, fallback: string): number {
  const value = Number.parseInt(text, 10);
  return Number.isNaN(value) ? Number(fallback) : value;
}

function setVariable(name: string, value: string): void {
  document.documentElement.style.setProperty(name, value);
}
