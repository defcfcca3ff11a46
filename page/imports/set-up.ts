/** The buttons that open the dialogs which bring playlists and liked songs over from other services. */

import { byId } from '../shell/elements';
import type { ImportService } from './dialogs';

export function setUpListImports(): void {
  for (const service of ['spotify', 'apple'] as const) {
    for (const id of [`btn-open-${service}-import`, `btn-cpm-${service}`]) {
      byId(id)?.addEventListener('click', () => void openImport(service));
    }
  }
  for (const button of document.querySelectorAll<HTMLElement>('.btn-open-link-import')) {
    button.addEventListener('click', () => void openImport(button.dataset.platform as ImportService));
  }
}

export async function openImport(service: ImportService): Promise<void> {
  (await import('./dialogs')).openDialogOf(service);
}
