/** Covers the page while it is being built, in the colour that it had last time. */

const KEY = 'plovik_boot_bg';
const LONGEST_MS = 8000;
const FADE_MS = 120;

/** Runs in the page's head, before there is a body. */
export function coverWhileBooting(): void {
  if (!window.hostAPI) return;
  const cover = document.createElement('div');
  Object.assign(cover.style, {
    position: 'fixed',
    inset: '0',
    zIndex: '2147483647',
    background: visibleColour(localStorage.getItem(KEY)) ?? '#000',
    transition: `opacity ${FADE_MS}ms`,
  });
  document.documentElement.append(cover);

  const lift = () => {
    clearTimeout(latest);
    window.removeEventListener('plovik:ready', lift);
    cover.style.opacity = '0';
    cover.style.pointerEvents = 'none';
    setTimeout(() => cover.remove(), FADE_MS + 40);
    const colour = pageColour();
    if (colour) localStorage.setItem(KEY, colour);
  };
  const latest = setTimeout(lift, LONGEST_MS);
  window.addEventListener('plovik:ready', lift);
}

function pageColour(): string | null {
  const background = (element: Element) => visibleColour(getComputedStyle(element).backgroundColor);
  return background(document.body) ?? background(document.documentElement);
}

/** Only a plain colour that can be seen; anything else would leave the cover open. */
function visibleColour(colour: string | null): string | null {
  const parts = /^rgba?\(([\d.]+), ([\d.]+), ([\d.]+)(?:, ([\d.]+))?\)$/.exec(colour ?? '');
  return parts && parts[4] !== '0' ? colour : null;
}
