/** A picture or a video of the listener's own behind the whole page. The file is used where it lies. */

import { getAdv, readWhole } from '../../shell/base';
import { isMoving, isVideo, pickOwnMedia } from '../../shell/covers/own-media';
import { byId } from '../../shell/elements';
import { on } from '../../shell/events';
import { state } from '../../shell/state';
import { showToast } from '../../shell/toasts';
import { make } from '../../shell/widgets/make';
import { playWhile, unloadVideo } from '../../shell/widgets/video';
import { Tm } from '../../shell/words';
import { clamp } from '../colours/colour';
import { glassStrength } from '../settings/glass';
import { updateThemeFromState } from '../theme';
import { onBackgroundChanged } from './lowered-opacity';
import { type Extremes, watchExtremes } from './picture-extremes';

const KEY = 'plovik_bg_url';
const SLIDERS = {
  opacity: { min: 5, max: 100, initial: 100, unit: '%' },
  blur: { min: 0, max: 40, initial: 0, unit: 'px' },
};
const SMOOTH_PIXELS = 1920 * 1080 * 1.2;

type SliderName = keyof typeof SLIDERS;

/** Of the picture on show; none while there is nothing to see. */
let extremes: Extremes | null = null;

export function customBackground(): string {
  return localStorage.getItem(KEY) ?? '';
}

/** An empty address takes the background away. */
export function setCustomBackground(address: string): void {
  if (address) localStorage.setItem(KEY, address);
  else localStorage.removeItem(KEY);
  updateCustomBg();
  onBackgroundChanged('custom', address !== '');
}

/** What the page's texts have to be told from, and how much of it shows, from 0 to 1. */
export function customBackgroundOnShow(): { extremes: Extremes; share: number } | null {
  return extremes && { extremes, share: settingOf('opacity') / 100 };
}

export function updateCustomBg(): void {
  const address = customBackground();
  showControls(address !== '');
  const layer = byId('custom-bg');
  if (!layer) return;
  // The engine rewrites `src`; the attribute stays as it was given.
  if (address !== (layer.firstElementChild?.getAttribute('src') ?? '')) {
    empty(layer);
    if (address) layer.append(mediaOf(address, layer));
  }
  // Panels would blur a moving picture anew for every frame: it is blurred once, as a whole.
  const isLite = isMoving(address) && getAdv('glass_blur', false);
  const blur = Math.max(settingOf('blur'), isLite ? glassStrength() : 0);
  document.body.classList.toggle('glass-lite', isLite);
  document.body.classList.toggle('has-video-bg', isVideo(address));
  layer.classList.toggle('hidden', !address);
  layer.classList.toggle('is-blurred', blur > 0);
  layer.style.setProperty('--bg-blur', `${blur}px`);
  layer.style.opacity = String(settingOf('opacity') / 100);
  syncBgVideoPlayback();
}

export function syncBgVideoPlayback(): void {
  const isSeen = state.isWindowVisible && !document.hidden && !document.body.classList.contains('perf');
  playWhile(isSeen, document.querySelector<HTMLVideoElement>('#custom-bg video'));
}

function mediaOf(address: string, layer: HTMLElement): HTMLElement {
  const media = isVideo(address) ? backgroundVideo() : Object.assign(make('img'), { alt: '' });
  // The address stays: its disk may be back at the next start.
  media.addEventListener('error', () => media.isConnected && empty(layer));
  watchExtremes(media, (found) => media.isConnected && setExtremes(found));
  media.src = address;
  return media;
}

function backgroundVideo(): HTMLVideoElement {
  const video = Object.assign(make('video'), {
    preload: 'auto',
    loop: true,
    muted: true,
    playsInline: true,
    disablePictureInPicture: true,
    disableRemotePlayback: true,
  });
  const warn = () => {
    if (video.videoWidth * video.videoHeight <= SMOOTH_PIXELS) return;
    showToast(Tm('This background video is larger than 1080p and may stutter. A 1080p file plays smoother.'));
  };
  video.addEventListener('loadedmetadata', warn, { once: true });
  return video;
}

function empty(layer: HTMLElement): void {
  unloadVideo(layer.querySelector('video'));
  layer.replaceChildren();
  if (extremes) setExtremes(null);
}

function setExtremes(found: Extremes | null): void {
  extremes = found;
  updateThemeFromState();
}

function settingOf(name: SliderName): number {
  const { min, max, initial } = SLIDERS[name];
  return clamp(readWhole(`plovik_bg_${name}`, initial), min, max);
}

function showControls(hasBackground: boolean): void {
  byId('btn-remove-custom-bg')?.toggleAttribute('disabled', !hasBackground);
  for (const name of ['opacity', 'blur'] as const) {
    byId(`val-bg-${name}`)?.replaceChildren(`${settingOf(name)}${SLIDERS[name].unit}`);
    const slider = byId(`slider-bg-${name}`, 'input');
    if (!slider) continue;
    slider.value = String(settingOf(name));
    slider.disabled = !hasBackground;
    slider.closest('.setting-item')?.classList.toggle('is-disabled', !hasBackground);
  }
}

async function chooseBackground(): Promise<void> {
  const address = await pickOwnMedia();
  if (address) setCustomBackground(address);
}

export function setUpCustomBackground(): void {
  on('plovik:window-shown', syncBgVideoPlayback);
  on('plovik:window-hidden', syncBgVideoPlayback);
  byId('btn-choose-custom-bg')?.addEventListener('click', () => void chooseBackground());
  byId('btn-remove-custom-bg')?.addEventListener('click', () => setCustomBackground(''));
  for (const name of ['opacity', 'blur'] as const) {
    const slider = byId(`slider-bg-${name}`, 'input');
    slider?.addEventListener('input', () => {
      localStorage.setItem(`plovik_bg_${name}`, slider.value);
      updateCustomBg();
      if (name === 'opacity') updateThemeFromState();
    });
  }
  updateCustomBg();
}
