/** The ten faders of the equalizer. A double click puts one back to its middle. */

import { byId } from '../../../shell/elements';
import { on } from '../../../shell/events';
import { state } from '../../../shell/state';
import { make } from '../../../shell/widgets/make';
import { changeSound } from './change';
import { decibels, signed } from './wording';

const LABELS = ['32', '64', '125', '250', '500', '1k', '2k', '4k', '8k', '16k'];

interface Fader {
  slider: HTMLInputElement;
  label: HTMLElement;
}

let faders: Fader[] = [];

export function init10BandEqUI(): void {
  faders = LABELS.map((frequency, band) => buildFader(frequency, (gain) => setBand(band, gain)));
  byId('btn-reset-eq-bands')?.addEventListener('click', () => {
    changeSound(() => state.audioSettings.eqBands.fill(0));
  });
  on('plovik:sound', showEqBands);
  showEqBands();
}

function showEqBands(): void {
  faders.forEach(({ slider, label }, band) => {
    const gain = state.audioSettings.eqBands[band] ?? 0;
    slider.value = String(gain);
    slider.setAttribute('aria-valuetext', decibels(gain));
    label.textContent = signed(gain);
  });
}

function setBand(band: number, gain: number): void {
  changeSound(() => {
    state.audioSettings.eqBands[band] = gain;
  });
}

function buildFader(frequency: string, change: (gain: number) => void): Fader {
  const slider = make('input', 'eq-band-range');
  Object.assign(slider, { type: 'range', min: '-12', max: '12', step: '1' });
  slider.setAttribute('aria-label', `${frequency} Hz`.replace('k Hz', ' kHz'));
  slider.addEventListener('input', () => change(slider.valueAsNumber));
  slider.addEventListener('dblclick', () => change(0));

  const label = make('output');
  const name = make('span', 'eq-freq', frequency);
  for (const text of [label, name]) text.dataset.noI18n = '';
  const track = make('span', 'eq-track', make('i'), slider);
  byId('eq-bands')?.append(make('div', 'eq-band', label, track, name));
  return { slider, label };
}
