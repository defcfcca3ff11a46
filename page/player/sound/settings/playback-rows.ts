/** The sound's rows on the Settings page: crossfade, and what happens to the sound settings. */

import { byId } from '../../../shell/elements';
import { I18N } from '../../../shell/words';
import { isSoundPersistent, setSoundPersistent } from './stored';

export function setUpPlaybackRows(): void {
  setUpCrossfadeSlider();
  setUpSwitch('btn-persist-sound-settings', isSoundPersistent(), setSoundPersistent);
  const isSmooth = localStorage.getItem('plovik_smooth_presets') !== 'false';
  setUpSwitch('btn-smooth-presets', isSmooth, (on) => {
    localStorage.setItem('plovik_smooth_presets', String(on));
  });
}

function setUpCrossfadeSlider(): void {
  const slider = byId('slider-crossfade', 'input');
  if (!slider) return;
  const label = byId('val-crossfade');
  const show = () => {
    if (slider.valueAsNumber) label?.replaceChildren(`${slider.value}s`);
    else I18N.text(label, 'Off');
  };
  slider.value = localStorage.getItem('plovik_crossfade') ?? '0';
  show();
  slider.addEventListener('input', () => {
    localStorage.setItem('plovik_crossfade', slider.value);
    show();
  });
}

function setUpSwitch(id: string, isOn: boolean, change: (on: boolean) => void): void {
  const button = byId(id);
  button?.classList.toggle('active', isOn);
  button?.addEventListener('click', () => change(button.classList.toggle('active')));
}
