/** The art dialog's switch and sliders for a song's own banner effects. */

import { isSameTrack } from '../../../shared/songs/track-id';
import type { Track } from '../../../shared/track';
import { readWhole } from '../../shell/base';
import { getTrackArt, setTrackArt, type TrackArt } from '../../shell/covers/track-art';
import { byId } from '../../shell/elements';
import { state } from '../../shell/state';
import { applyTrackBannerFx } from './banner-look';

type BannerFx = NonNullable<TrackArt['bannerFx']>;

const UNITS = { blur: 'px', opacity: '%', fade: '%' };
const SLIDERS = ['blur', 'opacity', 'fade'] as const;

/** Handlers are assigned, not added: the last song's must go. */
export function renderTrackBannerFxControls(track: Track): void {
  const fx: BannerFx = {
    enabled: false,
    blur: readWhole('plovik_banner_blur', 3),
    opacity: readWhole('plovik_banner_opacity', 100),
    fade: readWhole('plovik_banner_fade', 100),
    ...getTrackArt(track).bannerFx,
  };
  const change = (patch: Partial<BannerFx>) => {
    setTrackArt(track, { bannerFx: { ...fx, ...patch } });
    if (isSameTrack(track, state.currentTrack)) applyTrackBannerFx(getTrackArt(track));
    renderTrackBannerFxControls(track);
  };

  const button = byId('btn-track-banner-custom-fx');
  button?.classList.toggle('active', Boolean(fx.enabled));
  if (button) button.onclick = () => change({ enabled: !fx.enabled });
  byId('track-banner-fx-controls')?.classList.toggle('hidden', !fx.enabled);
  for (const name of SLIDERS) {
    byId(`val-track-banner-${name}`)?.replaceChildren(`${fx[name]}${UNITS[name]}`);
    const slider = byId(`slider-track-banner-${name}`, 'input');
    if (!slider) continue;
    slider.value = String(fx[name]);
    slider.oninput = () => change({ [name]: slider.valueAsNumber });
  }
}
