/** The sound's rows on the Settings page: crossfade, and what happens to the sound settings. */

import { byId } from '../../../shell/elements';
import { whenReloaded } from '../../../shell/storage/reload';
import { I18N } from '../../../shell/words';
import { arePresetsSmooth, isSoundPersistent, setPresetsSmooth, setSoundPersistent } from './stored';

export function setUpPlaybackRows(): void {
  setUpCrossfadeSlider();
  setUpSwitch('btn-persist-sound-settings', isSoundPersistent(), setSoundPersistent);
  setUpSwitch('btn-smooth-presets', arePresetsSmooth(), setPresetsSmooth);
}

function setUpCrossfadeSlider(): void {
  const slider = byId('slider-crossfade', 'input');
  if (!slider) return;
  const label = byId('val-crossfade');
  const show = () => {
    if (slider.valueAsNumber) label?.replaceChildren(`${slider.value}s`);
    else I18N.text(label, 'Off');
  };
  const showStored = () => {
    slider.value = localStorage.getItem('plovik_crossfade') ?? '0';
    show();
  };
  showStored();
  whenReloaded(['plovik_crossfade'], showStored);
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
