/** The songs that the server keeps for playing without a network: how many there are, and how they leave. */

import { api } from '../../shell/api';
import { closeModal, openModal } from '../../shell/dialogs';
import { byId } from '../../shell/elements';
import { showToast } from '../../shell/toasts';
import { I18N, Tm } from '../../shell/words';
import { formatBytes } from './bytes';

export async function updateOfflineStorageUI(): Promise<void> {
  const line = byId('offline-status');
  try {
    const { count = 0, totalBytes = 0 } = await api('GET /api/offline-library');
    I18N.text(line, count === 1 ? '{0} track ({1})' : '{0} tracks ({1})', [count, formatBytes(totalBytes)]);
  } catch (error) {
    console.warn('The offline library could not be read:', error);
    I18N.text(line, 'Unavailable');
  }
}

async function clearOfflineLibrary(): Promise<void> {
  closeModal(byId('clear-offline-modal'));
  const answer = await api('POST /api/clear-offline-library').catch((error) => ({ success: false, error }));
  // Even where it failed, some songs may have been removed.
  void updateOfflineStorageUI();
  if (answer.success) return showToast(Tm('Offline library cleared'));
  console.warn('The offline library could not be cleared:', answer.error);
  showToast(Tm('Failed to clear offline library'), 'error');
}

export function setUpOfflineLibrary(): void {
  const question = byId('clear-offline-modal');
  byId('btn-clear-offline')?.addEventListener('click', () => openModal(question));
  byId('btn-cancel-clear-offline')?.addEventListener('click', () => closeModal(question));
  byId('btn-confirm-clear-offline')?.addEventListener('click', () => void clearOfflineLibrary());
}
