/** How the banner behind the karaoke view is blurred, faded and fitted: for all songs, and for one. */

import type { TrackArt } from '../../shell/covers/track-art';
import { el } from '../../shell/elements';
import { get } from '../../shell/storage/settings';

const FITS = {
  zoom: { 'object-fit': 'cover', fit: 'cover', scale: 'scale(1.06)' },
  fit: { 'object-fit': 'contain', fit: 'contain', scale: 'none' },
  stretch: { 'object-fit': 'fill', fit: '100% 100%', scale: 'none' },
};

export function applyBannerLook(): void {
  const fade = `${get('bannerFade')}%`;
  setVariables(document.documentElement, {
    blur: `${get('bannerBlur')}px`,
    opacity: String(get('bannerOpacity') / 100),
    'fade-base': fade,
    'fade-end': fade,
    ...FITS[get('bannerFit')],
  });
}

/** Without effects of its own, the song's banner looks like all others. */
export function applyTrackBannerFx({ bannerFx }: TrackArt): void {
  const fx = bannerFx?.enabled ? bannerFx : null;
  if (!el.tvBg) return;
  el.tvBg.classList.toggle('has-track-fx', fx !== null);
  setVariables(el.tvBg, {
    blur: fx && `${document.body.classList.contains('perf') ? 0 : fx.blur}px`,
    opacity: fx && String(fx.opacity / 100),
    'fade-base': fx && `${fx.fade}%`,
  });
}

function setVariables({ style }: HTMLElement, values: Record<string, string | null>): void {
  for (const [name, value] of Object.entries(values)) style.setProperty(`--banner-${name}`, value ?? '');
}
