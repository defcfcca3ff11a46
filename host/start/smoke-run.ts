import { app, type BrowserWindow } from 'electron';

const patienceMs = 90_000;

/** An automated check asks whether the window opens its first page at all. */
export function isSmokeRun(): boolean {
  return process.argv.includes('--smoke-test');
}

export function startSmokeRun(window: BrowserWindow): void {
  const timer = setTimeout(failSmokeRun, patienceMs);
  window.webContents.once('did-finish-load', () => {
    clearTimeout(timer);
    console.log('SELVO_SMOKE_OK');
    setTimeout(() => app.exit(0), 3000);
  });
}

export function failSmokeRun(): void {
  console.log('SELVO_SMOKE_FAIL');
  app.exit(1);
}
