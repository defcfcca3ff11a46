/** Settings that the style sheet reads, as a class of the page or a variable. */

import { wakeRenderLoop } from '../../player/sound/render-loop';
import { byId } from '../../shell/elements';
import { refreshStacks, updateNavIndicator } from '../../shell/layout/rail';
import { switchView } from '../../shell/layout/views';
import { state } from '../../shell/state';
import { follow, whenChanged } from '../../shell/storage/settings';
import { hideTitlebar } from '../personal/titlebar-peek';

const MARKS_WHILE_ON = [
  ['highlightButtons', 'highlight-buttons'],
  ['noHandCursor', 'no-hand-cursor'],
] as const;

const MARKS_WHILE_OFF = [
  ['wavyProgress', 'no-wavy'],
  ['progressKnob', 'no-knob'],
  ['progressBackground', 'no-progress-bg'],
  ['barWave', 'bar-wave-off'],
  ['explicitTag', 'hide-explicit'],
  ['blur', 'no-blur'],
] as const;

const TABS = [
  ['showLocal', 'local'],
  ['showAlbums', 'albums'],
  ['showArtists', 'artists'],
] as const;

const RAIL_FOLDS_MS = 350;

export function setUpPageSwitches(): void {
  const { classList } = document.body;
  for (const [name, mark] of MARKS_WHILE_ON) follow(name, (isOn) => classList.toggle(mark, isOn));
  for (const [name, mark] of MARKS_WHILE_OFF) follow(name, (isOn) => classList.toggle(mark, !isOn));
  follow('hideTitlebar', hideTitlebar);
  // The canvas that comes into sight is measured and drawn by itself.
  follow('barWavePlace', (place) => classList.toggle('bar-viz-behind', place === 'behind'));
  follow('barWaveOpacity', (percent) => {
    document.documentElement.style.setProperty('--bar-viz-opacity', String(percent / 100));
  });
  whenChanged(['wavyProgress', 'progressKnob', 'progressBackground', 'barWave'], wakeRenderLoop);

  for (const [name, view] of TABS) follow(name, (isShown) => showTab(view, isShown));
  whenChanged(
    TABS.map(([name]) => name),
    followRail,
  );
}

function showTab(view: (typeof TABS)[number][1], isShown: boolean): void {
  byId(`nav-${view}`)?.classList.toggle('nav-collapsed', !isShown);
  document.body.classList.toggle(`hide-${view}-tab`, !isShown);
  if (!isShown && state.currentView === view) switchView('discover');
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
