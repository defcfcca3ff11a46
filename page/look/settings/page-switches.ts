/** Settings that are a class on the page: the style sheet and the drawn progress bar read it. */

import { wakeRenderLoop } from '../../player/sound/render-loop';
import { byId } from '../../shell/elements';
import { refreshStacks, updateNavIndicator } from '../../shell/layout/rail';
import { switchView } from '../../shell/layout/views';
import { state } from '../../shell/state';
import { whenReloaded } from '../../shell/storage/reload';
import { hideTitlebar } from '../personal/titlebar-peek';

interface PageSwitch {
  button: string;
  key: string;
  /** How on and off are stored; whatever else is stored counts as on, unless it is `offAtFirst`. */
  stored: readonly [on: string, off: string];
  offAtFirst?: true;
  show?: (isOn: boolean) => void;
  /** After the listener pressed it, here or on another device. */
  changed?: (isOn: boolean) => void;
}

const WORDS = ['true', 'false'] as const;
const DIGITS = ['1', '0'] as const;
const RAIL_FOLDS_MS = 350;

const SWITCHES: PageSwitch[] = [
  {
    button: 'btn-highlight-buttons',
    key: 'plovik_highlight_buttons',
    stored: DIGITS,
    show: mark('highlight-buttons'),
  },
  {
    button: 'btn-no-hand-cursor',
    key: 'plovik_no_hand_cursor',
    stored: DIGITS,
    show: mark('no-hand-cursor'),
  },
  {
    button: 'btn-hide-titlebar',
    key: 'plovik_hide_titlebar',
    stored: DIGITS,
    offAtFirst: true,
    show: hideTitlebar,
  },
  {
    button: 'btn-wavy-progress',
    key: 'plovik_wavy_progress',
    stored: WORDS,
    show: markOff('no-wavy'),
    changed: wakeRenderLoop,
  },
  {
    button: 'btn-progress-knob',
    key: 'plovik_progress_knob',
    stored: WORDS,
    show: markOff('no-knob'),
    changed: wakeRenderLoop,
  },
  {
    button: 'btn-progress-bg',
    key: 'plovik_progress_bg',
    stored: WORDS,
    show: markOff('no-progress-bg'),
    changed: wakeRenderLoop,
  },
  {
    button: 'btn-bar-wave',
    key: 'plovik_bar_wave',
    stored: DIGITS,
    show: markOff('bar-wave-off'),
    changed: wakeRenderLoop,
  },
  {
    button: 'btn-show-local',
    key: 'plovik_show_local',
    stored: WORDS,
    show: tab('local'),
    changed: followRail,
  },
  {
    button: 'btn-show-albums',
    key: 'plovik_show_albums',
    stored: DIGITS,
    offAtFirst: true,
    show: tab('albums'),
    changed: followRail,
  },
  {
    button: 'btn-show-artists',
    key: 'plovik_show_artists',
    stored: DIGITS,
    offAtFirst: true,
    show: tab('artists'),
    changed: followRail,
  },
  { button: 'btn-search-artists', key: 'plovik_search_artists', stored: DIGITS },
  { button: 'btn-explicit-tag', key: 'plovik_explicit_tag', stored: DIGITS, show: markOff('hide-explicit') },
];

export function setUpPageSwitches(): void {
  for (const { button: id, key, stored, offAtFirst, show, changed } of SWITCHES) {
    const button = byId(id);
    const apply = (isOn: boolean) => {
      button?.classList.toggle('active', isOn);
      show?.(isOn);
    };
    const isStoredOn = () =>
      offAtFirst ? localStorage.getItem(key) === stored[0] : localStorage.getItem(key) !== stored[1];
    apply(isStoredOn());
    whenReloaded([key], () => {
      apply(isStoredOn());
      changed?.(isStoredOn());
    });
    button?.addEventListener('click', () => {
      const isOn = !button.classList.contains('active');
      localStorage.setItem(key, isOn ? stored[0] : stored[1]);
      apply(isOn);
      changed?.(isOn);
    });
  }
}

function mark(name: string): (isOn: boolean) => void {
  return (isOn) => document.body.classList.toggle(name, isOn);
}

function markOff(name: string): (isOn: boolean) => void {
  return (isOn) => document.body.classList.toggle(name, !isOn);
}

function tab(view: 'local' | 'albums' | 'artists'): (isOn: boolean) => void {
  return (isOn) => {
    byId(`nav-${view}`)?.classList.toggle('nav-collapsed', !isOn);
    document.body.classList.toggle(`hide-${view}-tab`, !isOn);
    if (!isOn && state.currentView === view) switchView('discover');
  };
}

/** The other tabs move while one folds or opens. */
function followRail(): void {
  const end = performance.now() + RAIL_FOLDS_MS;
  const follow = () => {
    refreshStacks();
    updateNavIndicator(false);
    if (performance.now() < end) requestAnimationFrame(follow);
  };
  follow();
}
