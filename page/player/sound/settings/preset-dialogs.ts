/** Saving, renaming and deleting a sound preset. */

import { closeModal, openModal } from '../../../shell/dialogs';
import { byId, el } from '../../../shell/elements';
import type { SoundPreset } from '../../../shell/records';
import { state } from '../../../shell/state';
import { openWithName, whenNamed } from '../../../shell/widgets/name-dialog';
import { T } from '../../../shell/words';
import { deleteCustomPreset, renameCustomPreset, saveCustomPreset } from './presets';

function openSavePresetModal(): void {
  openWithName(el.savePresetModal, el.newPresetName, '');
}

export function openRenamePresetModal({ id, name }: SoundPreset): void {
  state.presetToRenameId = id;
  openWithName(el.renamePresetModal, el.renamePresetName, name);
}

export function openDeletePresetConfirm({ id, name }: SoundPreset): void {
  state.presetToDeleteId = id;
  const message = byId('delete-preset-msg');
  if (message) {
    message.dataset.noI18n = '';
    message.textContent = `${T('Delete preset')} "${name}"?`;
  }
  openModal(byId('delete-preset-modal'));
}

export function setUpPresetDialogs(): void {
  el.btnSavePresetDialog?.addEventListener('click', openSavePresetModal);
  whenNamed(el.savePresetModal, el.newPresetName, el.btnConfirmSavePreset, saveCustomPreset);
  whenNamed(el.renamePresetModal, el.renamePresetName, el.btnConfirmRenamePreset, (name) => {
    if (state.presetToRenameId) renameCustomPreset(state.presetToRenameId, name);
  });
  byId('btn-confirm-delete-preset')?.addEventListener('click', () => {
    closeModal(byId('delete-preset-modal'));
    if (state.presetToDeleteId) deleteCustomPreset(state.presetToDeleteId);
    state.presetToDeleteId = null;
  });

  el.btnCancelPreset?.addEventListener('click', () => closeModal(el.savePresetModal));
  el.btnCancelRenamePreset?.addEventListener('click', () => closeModal(el.renamePresetModal));
  byId('btn-cancel-delete-preset')?.addEventListener('click', () => closeModal(byId('delete-preset-modal')));
}
