/** Where the player bar's spectrum stands, and how strongly it shows behind the bar. */

import { byId } from '../../shell/elements';
import { markChosen } from '../../shell/widgets/choice';
import { clamp } from '../colours/colour';

const PLACE_KEY = 'plovik_bar_viz_pos';
const OPACITY_KEY = 'plovik_bar_viz_opacity';
const DEFAULT_OPACITY = 22;

export function setUpBarVisualizer(): void {
  setUpPlace();
  setUpOpacity();
}

/** The canvas that comes into sight is measured and drawn by itself. */
function setUpPlace(): void {
  const buttons = document.querySelectorAll<HTMLElement>('[data-viz-pos]');
  const show = () => {
    const place = localStorage.getItem(PLACE_KEY) || 'behind';
    document.body.classList.toggle('bar-viz-behind', place === 'behind');
    for (const button of buttons) markChosen(button, button.dataset.vizPos === place);
  };
  show();
  for (const button of buttons) {
    button.addEventListener('click', () => {
      localStorage.setItem(PLACE_KEY, button.dataset.vizPos ?? '');
      show();
    });
  }
}

function setUpOpacity(): void {
  const slider = byId('slider-bar-viz-opacity', 'input');
  const show = () => {
    const stored = Number.parseInt(localStorage.getItem(OPACITY_KEY) ?? '', 10);
    const percent = clamp(stored || DEFAULT_OPACITY, 5, 85);
    document.documentElement.style.setProperty('--bar-viz-opacity', String(percent / 100));
    byId('val-bar-viz-opacity')?.replaceChildren(`${percent}%`);
    if (slider) slider.value = String(percent);
  };
  show();
  slider?.addEventListener('input', () => {
    localStorage.setItem(OPACITY_KEY, slider.value);
    show();
  });
}
