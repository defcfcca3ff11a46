/** The on/off settings that code asks for by name, with what each of them changes at once. */

import { getAdv, setAdv } from '../../shell/base';
import { listThumb } from '../../shell/covers/cover-sizes';
import { leavePage } from '../../shell/layout/views';
import { state } from '../../shell/state';
import { onBackgroundChanged } from '../backgrounds/lowered-opacity';
import { refreshMeshCover, repaintMesh } from '../backgrounds/mesh';
import { applyFxClip } from '../backgrounds/page-effects';
import { updateThemeFromState } from '../theme';
import { applyGlass, showGlassThrough } from './glass';
import { applyReducedMotionSetting, reducesMotion } from './reduced-motion';

/** Off unless the listener switched them on. */
const OFF_AT_FIRST = new Set(['glass_blur', 'mesh_cover_color', 'clip_fx']);

const REACTIONS: Record<string, (isOn: boolean) => void> = {
  reduce_motion: applyReducedMotionSetting,
  blur_fx: applyBlur,
  glass_blur(isOn) {
    applyGlass();
    if (isOn) showGlassThrough();
  },
  cover_bg(isOn) {
    updateThemeFromState();
    onBackgroundChanged('cover', isOn);
  },
  mesh_follow_intensity: repaintMesh,
  mesh_cover_color: refreshMeshCover,
  clip_fx: applyFxClip,
  light_thumbs() {
    for (const image of document.querySelectorAll<HTMLImageElement>('.track-row-thumb, .quick-tile img')) {
      const { full = '' } = image.dataset;
      if (full) image.src = listThumb(full);
    }
  },
  albums(isOn) {
    if (!isOn && state.currentView === 'album') leavePage();
  },
};

export function setUpEffectSwitches(): void {
  applyBlur();
  const buttons = [...document.querySelectorAll<HTMLElement>('.effect-switch-btn[data-adv]')];
  for (const button of buttons) {
    const name = button.dataset.adv ?? '';
    button.classList.toggle('active', isOn(name));
    button.addEventListener('click', () => {
      const wanted = !button.classList.contains('active');
      for (const other of buttons) {
        if (other.dataset.adv === name) other.classList.toggle('active', wanted);
      }
      setAdv(name, wanted);
      REACTIONS[name]?.(wanted);
    });
  }
}

function isOn(name: string): boolean {
  return name === 'reduce_motion' ? reducesMotion() : getAdv(name, !OFF_AT_FIRST.has(name));
}

function applyBlur(): void {
  document.body.classList.toggle('no-blur', !getAdv('blur_fx'));
}
