/** Hands the page's errors to the host's log; a page that fails in a loop must not fill it. */

const WINDOW_MS = 60_000;
const MOST_PER_WINDOW = 20;

let windowStart = 0;
let sent = 0;

export function reportError(error: unknown, level = 'ERROR'): void {
  const now = Date.now();
  if (now - windowStart > WINDOW_MS) {
    windowStart = now;
    sent = 0;
  }
  if (sent >= MOST_PER_WINDOW) return;
  sent++;
  const known = error instanceof Error ? error : null;
  window.hostAPI?.logError(level, known?.message || String(error), known?.stack ?? '');
}

export function reportUncaughtErrors(): void {
  window.addEventListener('error', (event) => reportError(event.error ?? event.message));
  window.addEventListener('unhandledrejection', (event) => reportError(event.reason));
}
