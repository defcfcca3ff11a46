/** Saving, renaming and deleting a sound preset. */

import { closeModal, openModal } from '../../../shell/dialogs';
import { byId, el } from '../../../shell/elements';
import type { SoundPreset } from '../../../shell/records';
import { openWithName, whenNamed } from '../../../shell/widgets/name-dialog';
import { T } from '../../../shell/words';
import { deleteCustomPreset, renameCustomPreset, saveCustomPreset } from './presets';

let presetToRenameId = '';
let presetToDeleteId = '';

const saving = () => byId('save-preset-modal');
const renaming = () => byId('rename-preset-modal');
const deleting = () => byId('delete-preset-modal');

function openSavePresetModal(): void {
  openWithName(saving(), byId('new-preset-name', 'input'), '');
}

export function openRenamePresetModal({ id, name }: SoundPreset): void {
  presetToRenameId = id;
  openWithName(renaming(), byId('rename-preset-name', 'input'), name);
}

export function openDeletePresetConfirm({ id, name }: SoundPreset): void {
  presetToDeleteId = id;
  const message = byId('delete-preset-msg');
  if (message) {
    message.dataset.noI18n = '';
    message.textContent = `${T('Delete preset')} "${name}"?`;
  }
  openModal(deleting());
}

export function setUpPresetDialogs(): void {
  el.btnSavePresetDialog?.addEventListener('click', openSavePresetModal);
  whenNamed(saving(), byId('new-preset-name', 'input'), byId('btn-confirm-save-preset'), saveCustomPreset);
  whenNamed(renaming(), byId('rename-preset-name', 'input'), byId('btn-confirm-rename-preset'), (name) => {
    renameCustomPreset(presetToRenameId, name);
  });
  byId('btn-confirm-delete-preset')?.addEventListener('click', () => {
    closeModal(deleting());
    deleteCustomPreset(presetToDeleteId);
  });

  byId('btn-cancel-preset')?.addEventListener('click', () => closeModal(saving()));
  byId('btn-cancel-rename-preset')?.addEventListener('click', () => closeModal(renaming()));
  byId('btn-cancel-delete-preset')?.addEventListener('click', () => closeModal(deleting()));
}
