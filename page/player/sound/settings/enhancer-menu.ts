/** The "High Quality" switch, and the choice of its engine. */

import { byId, el } from '../../../shell/elements';
import { on } from '../../../shell/events';
import { state } from '../../../shell/state';
import { markOption, setUpDropdown } from '../../../shell/widgets/dropdown';
import { applyHqSettings, initAudioContext, updateHqRouting } from '../engine';
import { persistSoundSettings } from './stored';

function options(): HTMLElement[] {
  return [...(byId('hq-engine-menu')?.querySelectorAll<HTMLElement>('.m3-dropdown-option') ?? [])];
}

function showEngine(): void {
  const { engine } = state.hqSettings;
  markOption('hq-engine', engine);
  const list = byId('hq-engine-select', 'select');
  if (list) list.value = engine;
  const chosen = options().find((option) => option.dataset.value === engine);
  const label = byId('hq-engine-label');
  if (label && chosen) label.textContent = chosen.textContent;
}

export function setUpEnhancer(): void {
  on('plovik:sound', showEngine);
  showEngine();
  el.btnToggleHqAudio?.addEventListener('click', () => {
    state.hqEnabled = !state.hqEnabled;
    initAudioContext();
    updateHqRouting();
    persistSoundSettings();
  });

  const close = setUpDropdown('hq-engine');
  for (const option of options()) {
    option.addEventListener('click', () => {
      state.hqSettings.engine = option.dataset.value ?? '';
      applyHqSettings();
      showEngine();
      close();
    });
  }
}
