/** The presets in the drawer under the navigation. */

import { byId } from '../../../shell/elements';
import { on } from '../../../shell/events';
import { fillRailDrawer } from '../../../shell/layout/rail-drawer';
import type { SoundPreset } from '../../../shell/records';
import { state } from '../../../shell/state';
import { actAsButton } from '../../../shell/widgets/act-as-button';
import { make } from '../../../shell/widgets/make';
import { redraw } from '../../../shell/widgets/redraw';
import { initListReordering } from '../../../shell/widgets/reorder';
import { showName } from '../../../shell/widgets/show-name';
import { fromElsewhere, I18N } from '../../../shell/words';
import { chipTool } from './chip-tool';
import { openDeletePresetConfirm, openRenamePresetModal } from './preset-dialogs';
import { applyPreset, getAllPresets, moveCustomPreset } from './presets';

export function setUpPresetChips(): void {
  fillRailDrawer('presets', renderPresets);
  on('plovik:presets', renderPresets);
  on('plovik:sound', markActivePreset);
  initListReordering({
    container: byId('presets-container'),
    itemSelector: '.preset-chip.own',
    setOrder: moveCustomPreset,
  });
}

function renderPresets(): void {
  redraw(byId('presets-container'), getAllPresets().map(chipOf));
  markActivePreset();
}

function markActivePreset(): void {
  for (const chip of byId('presets-container')?.querySelectorAll<HTMLElement>('.preset-chip') ?? []) {
    const isActive = chip.dataset.id === state.activePresetId;
    chip.classList.toggle('active', isActive);
    chip.setAttribute('aria-pressed', String(isActive));
  }
}

function chipOf(preset: SoundPreset): HTMLElement {
  const isOwn = state.customPresets.includes(preset);
  const name = make('span');
  if (isOwn) showName(name, preset.name);
  else I18N.text(name, fromElsewhere(preset.name));
  const chip = make('div', 'preset-chip', name);
  actAsButton(chip, () => applyPreset(preset));
  chip.dataset.id = preset.id;
  if (isOwn) {
    chip.classList.add('own');
    chip.append(
      chipTool('edit', 'Rename', 'Rename preset', () => openRenamePresetModal(preset)),
      chipTool('delete', 'Delete', 'Delete preset', () => openDeletePresetConfirm(preset)),
    );
  }
  return chip;
}
