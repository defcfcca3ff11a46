/** The visualizers' settings. Most stand twice: in the karaoke view's panel and on the Settings page. */

import { clamp } from '../../look/colours/colour';
import { readWhole } from '../../shell/base';
import { byId, el } from '../../shell/elements';
import { whenReloaded } from '../../shell/storage/reload';
import { showSlider } from '../show-slider';

interface Switch {
  key: string;
  buttons: string[];
  stored: readonly [on: string, off: string];
  isOnAtFirst: boolean;
}

interface Slider {
  key: string;
  sliders: [slider: string, label: string][];
  atFirst: number;
  range: readonly [least: number, most: number];
}

const WITHOUT_LYRICS: Switch = {
  key: 'plovik_tvk_visualizer',
  buttons: ['btn-tvk-panel-viz', 'btn-tvk-viz'],
  stored: ['true', 'false'],
  isOnAtFirst: true,
};
const WITH_LYRICS: Switch = {
  key: 'plovik_tvk_visualizer_lyrics',
  buttons: ['btn-tvk-panel-viz-lyrics', 'btn-tvk-viz-lyrics'],
  stored: ['true', 'false'],
  isOnAtFirst: false,
};
const CONNECTED: Switch = {
  key: 'plovik_viz_connected',
  buttons: ['btn-tvk-viz-connected', 'btn-viz-connected'],
  stored: ['1', '0'],
  isOnAtFirst: false,
};
const OPACITY: Slider = {
  key: 'plovik_tvk_visualizer_opacity',
  sliders: [
    ['tvk-viz-opacity', 'val-tvk-viz-opacity'],
    ['slider-viz-opacity', 'val-viz-opacity'],
  ],
  atFirst: 85,
  range: [10, 100],
};

const SWITCHES = [WITHOUT_LYRICS, WITH_LYRICS, CONNECTED];
const SLIDERS: Slider[] = [
  OPACITY,
  {
    key: 'plovik_viz_smooth',
    sliders: [['slider-viz-smooth', 'val-viz-smooth']],
    atFirst: 70,
    range: [0, 95],
  },
  { key: 'plovik_viz_sens', sliders: [['slider-viz-sens', 'val-viz-sens']], atFirst: 100, range: [30, 300] },
];

export function setUpVisualizerSettings(): void {
  for (const setting of SWITCHES) {
    const flip = () => change(setting.key, setting.stored[isOn(setting) ? 1 : 0]);
    for (const id of setting.buttons) byId(id)?.addEventListener('click', flip);
  }
  for (const { key, sliders } of SLIDERS) {
    for (const [id] of sliders) {
      const slider = byId(id, 'input');
      slider?.addEventListener('input', () => change(key, slider.value));
    }
  }
  byId('btn-tvk-reset')?.addEventListener('click', resetStrip);
  show();
  whenReloaded(
    [...SWITCHES, ...SLIDERS].map(({ key }) => key),
    show,
  );
}

/** What the visualizers of the player bar share stays. */
function resetStrip(): void {
  change(WITHOUT_LYRICS.key, 'true');
  change(WITH_LYRICS.key, 'false');
  change(OPACITY.key, String(OPACITY.atFirst));
}

function change(key: string, value: string): void {
  localStorage.setItem(key, value);
  show();
}

function isOn({ key, stored: [on, off], isOnAtFirst }: Switch): boolean {
  const value = localStorage.getItem(key);
  return isOnAtFirst ? value !== off : value === on;
}

function percentOf({ key, atFirst, range }: Slider): number {
  return clamp(readWhole(key, atFirst), ...range);
}

/** The player draws on the strip whenever the style sheet gives it a size. */
function show(): void {
  for (const setting of SWITCHES) {
    for (const id of setting.buttons) byId(id)?.classList.toggle('active', isOn(setting));
  }
  for (const setting of SLIDERS) {
    const percent = percentOf(setting);
    for (const [slider, label] of setting.sliders) showSlider(slider, label, percent, `${percent}%`);
  }
  const view = el.tvKaraoke;
  view?.classList.toggle('no-tvk-visualizer', !isOn(WITHOUT_LYRICS));
  view?.classList.toggle('tvk-show-lyrics-visualizer', isOn(WITH_LYRICS));
  view?.style.setProperty('--tvk-vis-opacity', (percentOf(OPACITY) / 100).toFixed(2));
}
