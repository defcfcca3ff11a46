/** What a report of a problem needs: the diagnostics text and the log's folder. */

import { copyText } from '../../shell/clipboard';
import { byId } from '../../shell/elements';
import { showToast } from '../../shell/toasts';
import { Tm } from '../../shell/words';

async function copyDiagnostics(): Promise<void> {
  if (await copyText(await readDiagnostics())) {
    showToast(Tm('Diagnostics copied. Paste it into your report'));
  } else {
    showToast(Tm("Couldn't copy the diagnostics"), 'error');
  }
}

async function readDiagnostics(): Promise<string> {
  try {
    return (await window.hostAPI?.getDiagnostics()) ?? '';
  } catch (error) {
    return `Diagnostics failed: ${error instanceof Error ? error.message : error}`;
  }
}

export function setUpDiagnostics(): void {
  byId('btn-copy-diagnostics')?.addEventListener('click', () => void copyDiagnostics());
  byId('btn-open-logs')?.addEventListener('click', () => window.hostAPI?.openLogsFolder());
}
