/** Settings, Theme, Colors: mode, accent, intensity, brightness and palette style. */

import { getAdv, setAdv } from '../../shell/base';
import { byId, el } from '../../shell/elements';
import type { ThemeMode } from '../../shell/records';
import { vipLook, vipLookBlocked } from '../../shell/rights';
import { state } from '../../shell/state';
import { whenReloaded } from '../../shell/storage/reload';
import { clamp, hexToHsl, hslToHex } from '../colours/colour';
import { DEFAULT_ACCENT, MUSIC_KEYS } from '../colours/music-look';
import {
  applyTheme,
  currentEffectiveMode,
  followsCover,
  type Look,
  storedLook,
  updateThemeFromState,
} from '../theme';
import { showHue, showPercent } from './colour-controls';
import { wireSettingDropdown } from './setting-dropdown';

let previewFrame = 0;

export function setUpColourSettings(): void {
  for (const button of el.themeModeBtns) {
    button.addEventListener('click', () => chooseMode((button.dataset.themeMode ?? 'dark') as ThemeMode));
  }
  for (const swatch of el.themeSwatches) {
    swatch.addEventListener('click', () => {
      if (!vipLookBlocked()) chooseAccent(swatch.dataset.accent ?? '');
    });
  }
  setUpOwnColour();
  setUpHue();
  setUpSlider('Intensity', MUSIC_KEYS.intensity);
  setUpSlider('Brightness', MUSIC_KEYS.brightness);
  setUpIntensityBg();
  wireSettingDropdown({
    name: 'palette-style',
    key: MUSIC_KEYS.style,
    fallback: 'classic',
    mayPick: (style) => style === 'classic' || !vipLookBlocked(),
    onPick(style) {
      state.paletteStyle = style;
      updateThemeFromState();
    },
  });
}

function chooseMode(mode: ThemeMode): void {
  if (mode === 'auto' && vipLookBlocked()) return;
  storeMode(mode);
  updateThemeFromState();
}

function storeMode(mode: ThemeMode): void {
  state.themeMode = mode;
  localStorage.setItem(MUSIC_KEYS.mode, mode);
}

/** A colour of one's own ends the following of covers; the page stays as light or dark as it is. */
function chooseAccent(accent: string): void {
  state.themeAccent = accent;
  localStorage.setItem(MUSIC_KEYS.accent, accent);
  if (state.themeMode === 'auto') storeMode(currentEffectiveMode());
  updateThemeFromState();
}

/** Some colour wells report every move, others only the colour chosen in the end. */
function setUpOwnColour(): void {
  const picker = el.customColorInput;
  picker?.addEventListener('input', () => {
    if (vipLook()) chooseAccent(picker.value.toLowerCase());
  });
  picker?.addEventListener('change', () => {
    if (vipLookBlocked()) picker.value = DEFAULT_ACCENT;
    else chooseAccent(picker.value.toLowerCase());
  });
}

function setUpHue(): void {
  const slider = el.sliderHue;
  slider?.addEventListener('input', () => {
    const hue = Number(slider.value);
    showHue(hue);
    if (state.themeMode !== 'auto') livePreview({ accent: accentOfHue(hue) });
  });
  slider?.addEventListener('change', ({ isTrusted }) => {
    cancelAnimationFrame(previewFrame);
    // The answers of the first-run page move it too: nobody asks for a right there.
    const isBlocked = isTrusted ? vipLookBlocked() : !vipLook();
    if (isBlocked) updateThemeFromState();
    else chooseAccent(accentOfHue(Number(slider.value)));
  });
}

/** The same strength as now, kept where a hue can be told. */
export function accentOfHue(hue: number, current = state.themeAccent): string {
  const [, saturation, lightness] = hexToHsl(current);
  return hslToHex(hue, Math.max(35, saturation || 55), clamp(lightness || 50, 35, 65));
}

/** Stored only when let go. */
function setUpSlider(name: 'Intensity' | 'Brightness', key: string): void {
  const slider = el[`slider${name}`];
  const field = name === 'Intensity' ? 'intensity' : 'brightness';
  slider?.addEventListener('input', () => {
    const value = Number(slider.value);
    showPercent(name, value);
    if (!followsCover()) livePreview({ [field]: value });
  });
  slider?.addEventListener('change', () => {
    cancelAnimationFrame(previewFrame);
    if (followsCover()) return;
    state[`theme${name}`] = Number(slider.value);
    localStorage.setItem(key, slider.value);
    updateThemeFromState();
  });
}

/** Shows a look that isn't stored yet, at most once a frame. */
function livePreview(change: Partial<Look>): void {
  cancelAnimationFrame(previewFrame);
  previewFrame = requestAnimationFrame(() => applyTheme({ ...storedLook(), ...change }));
}

function setUpIntensityBg(): void {
  const button = byId('btn-intensity-bg');
  const show = () => button?.classList.toggle('active', getAdv('intensity_bg', false));
  show();
  whenReloaded([MUSIC_KEYS.intensityBg], show);
  button?.addEventListener('click', () => {
    const isOn = !button.classList.contains('active');
    if (isOn && vipLookBlocked()) return;
    setAdv('intensity_bg', isOn);
    show();
    updateThemeFromState();
  });
}
