/** For the pages that draw the window's three buttons without the music page's shell. */
export function wireWindowButtons(): void {
  document.getElementById('btn-minimize')?.addEventListener('click', () => window.hostAPI?.minimizeWindow());
  document.getElementById('btn-maximize')?.addEventListener('click', () => window.hostAPI?.maximizeWindow());
  document.getElementById('btn-close')?.addEventListener('click', () => window.hostAPI?.closeWindow());
}
