/** The presets in the drawer under the navigation. */

import { actAsButton } from '../../../library/act-as-button';
import { make } from '../../../library/make';
import { el } from '../../../shell/elements';
import { icon } from '../../../shell/icons';
import type { SoundPreset } from '../../../shell/records';
import { state } from '../../../shell/state';
import { I18N } from '../../../shell/words';
import { openDeletePresetConfirm, openRenamePresetModal } from './preset-dialogs';
import { applyPreset, getAllPresets } from './presets';

export function renderPresets(): void {
  el.presetsContainer?.replaceChildren(...getAllPresets().map(chipOf));
  markActivePreset();
}

export function markActivePreset(): void {
  for (const chip of el.presetsContainer?.querySelectorAll<HTMLElement>('.preset-chip') ?? []) {
    const isActive = chip.dataset.id === state.activePresetId;
    chip.classList.toggle('active', isActive);
    chip.setAttribute('aria-pressed', String(isActive));
  }
}

function chipOf(preset: SoundPreset): HTMLElement {
  const name = make('span', '', preset.name);
  name.dataset.noI18n = '';
  const chip = make('div', 'preset-chip', name);
  actAsButton(chip, () => applyPreset(preset));
  chip.dataset.id = preset.id;
  if (state.customPresets.includes(preset)) {
    chip.append(
      tool('edit', 'Rename preset', () => openRenamePresetModal(preset)),
      tool('delete', 'Delete preset', () => openDeletePresetConfirm(preset)),
    );
  }
  return chip;
}

function tool(name: string, title: string, run: () => void): HTMLElement {
  const button = make('button', 'preset-tool', icon(name));
  button.title = I18N.T(title);
  button.addEventListener('click', (event) => {
    event.stopPropagation();
    run();
  });
  return button;
}
