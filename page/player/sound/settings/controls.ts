/** The sliders of the sound dialog: one row for each, telling what it shows and what moving it changes. */

import { byId } from '../../../shell/elements';
import { emit, on } from '../../../shell/events';
import type { AudioSettings, EffectName, HqSettings } from '../../../shell/records';
import { state } from '../../../shell/state';
import { applyHqSettings } from '../engine';
import { EFFECT_NAMES } from '../graph/effects';
import { changeSound } from './change';
import { effectiveAudioSettings, setTempoValues } from './track-audio';
import { decibels, percent, signed } from './wording';

interface Control {
  slider: HTMLInputElement | null;
  label: HTMLElement | null;
  /** The slider's value, from the settings that are heard. */
  read: (heard: AudioSettings) => number;
  write: (value: number) => void;
  text: (value: number) => string;
}

const times = (value: number) => `${value.toFixed(2)}x`;
const semitones = (value: number) => `${signed(value)} st`;
const signedPercent = (value: number) => `${signed(value)}%`;

let controls: Control[] = [];
let hqControls: Control[] = [];

/** Every slider shows what is heard now. */
function showSettings(): void {
  const heard = effectiveAudioSettings();
  for (const { slider, label, read, text } of [...controls, ...hqControls]) {
    const value = read(heard);
    if (slider) slider.value = String(value);
    if (label) label.textContent = text(value);
  }
}

export function setUpControls(): void {
  controls = [
    {
      slider: byId('slider-speed', 'input'),
      label: byId('val-speed'),
      read: (heard) => heard.speed,
      // The two speeds exclude each other.
      write: (speed) => setTempoValues({ speed, speedPitch: 1 }),
      text: times,
    },
    {
      slider: byId('slider-speed-pitch', 'input'),
      label: byId('val-speed-pitch'),
      read: (heard) => heard.speedPitch,
      write: (speedPitch) => setTempoValues({ speedPitch, speed: 1 }),
      text: times,
    },
    {
      slider: byId('slider-pitch', 'input'),
      label: byId('val-pitch'),
      read: (heard) => heard.pitch,
      write: (pitch) => setTempoValues({ pitch }),
      text: semitones,
    },
    {
      slider: byId('slider-gain', 'input'),
      label: byId('val-gain'),
      read: (heard) => heard.volume * 100,
      write: (value) => setTempoValues({ volume: value / 100 }),
      text: percent,
    },
    ...EFFECT_NAMES.map(effect),
    equalizer(byId('slider-eq-low', 'input'), byId('val-eq-low'), 'low'),
    equalizer(byId('slider-eq-mid', 'input'), byId('val-eq-mid'), 'mid'),
    equalizer(byId('slider-eq-high', 'input'), byId('val-eq-high'), 'high'),
  ];
  hqControls = [
    enhancer(byId('slider-hq-vocal', 'input'), byId('val-hq-vocal'), 'vocal'),
    enhancer(byId('slider-hq-air', 'input'), byId('val-hq-air'), 'air'),
    enhancer(byId('slider-hq-bass', 'input'), byId('val-hq-bass'), 'bass'),
  ];

  on('plovik:sound', showSettings);
  showSettings();
  for (const { slider, write } of controls) {
    slider?.addEventListener('input', () => changeSound(() => write(slider.valueAsNumber)));
  }
  for (const { slider, write } of hqControls) {
    slider?.addEventListener('input', () => {
      write(slider.valueAsNumber);
      applyHqSettings();
      emit('plovik:sound');
    });
  }
}

function effect(name: EffectName): Control {
  const write = (value: number) => {
    state.audioSettings[name] = value;
  };
  return {
    slider: byId(`slider-${name}`, 'input'),
    label: byId(`val-${name}`),
    read: (heard) => heard[name],
    write,
    text: percent,
  };
}

function equalizer(
  slider: HTMLInputElement | null,
  label: HTMLElement | null,
  band: keyof AudioSettings['eq'],
): Control {
  const write = (gain: number) => {
    state.audioSettings.eq[band] = gain;
  };
  slider?.addEventListener('dblclick', () => changeSound(() => write(0)));
  return { slider, label, read: (heard) => heard.eq[band], write, text: decibels };
}

function enhancer(
  slider: HTMLInputElement | null,
  label: HTMLElement | null,
  name: Exclude<keyof HqSettings, 'engine' | 'preset'>,
): Control {
  const write = (value: number) => {
    state.hqSettings[name] = value;
  };
  return { slider, label, read: () => state.hqSettings[name], write, text: signedPercent };
}
