/** The art dialog's switch and sliders for a song's own banner effects. */

import { isSameTrack } from '../../../shared/songs/track-id';
import type { Track } from '../../../shared/track';
import { getTrackArt, setTrackArt, type TrackArt } from '../../shell/covers/track-art';
import { byId } from '../../shell/elements';
import { state } from '../../shell/state';
import { chosen, get } from '../../shell/storage/settings';
import { applyTrackBannerFx } from './banner-look';

type BannerFx = NonNullable<TrackArt['bannerFx']>;

const UNITS = { blur: 'px', opacity: '%', fade: '%' };
const SLIDERS = ['blur', 'opacity', 'fade'] as const;

/** Handlers are assigned, not added: the last song's must go. */
export function renderTrackBannerFxControls(track: Track): void {
  const fx: BannerFx = {
    enabled: false,
    blur: get('bannerBlur'),
    opacity: get('bannerOpacity'),
    fade: chosen('bannerFade') ?? 100,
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
