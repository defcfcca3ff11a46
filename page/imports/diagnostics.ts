/** What a report of a problem needs: the diagnostics text and the log's folder. */

import { byId } from '../shell/elements';
import { showToast } from '../shell/toasts';
import { Tm } from '../shell/words';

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

/** The host comes first: it may always write, the page only right after a click. */
export async function copyText(text: string): Promise<boolean> {
  if (await window.hostAPI?.copyText(text).catch(() => false)) return true;
  try {
    await navigator.clipboard.writeText(text);
    return true;
  } catch {
    return copyFromField(text);
  }
}

/** The way that is left where the page may not write to the clipboard by itself. */
function copyFromField(text: string): boolean {
  const field = document.createElement('textarea');
  field.value = text;
  field.readOnly = true;
  Object.assign(field.style, { position: 'fixed', left: '-9999px', opacity: '0' });
  document.body.append(field);
  field.select();
  try {
    return document.execCommand('copy');
  } catch {
    return false;
  } finally {
    field.remove();
  }
}

export function setUpDiagnostics(): void {
  byId('btn-copy-diagnostics')?.addEventListener('click', () => void copyDiagnostics());
  byId('btn-open-logs')?.addEventListener('click', () => window.hostAPI?.openLogsFolder());
}
