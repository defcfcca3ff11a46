import { get } from '../shell/storage/settings';

/** The fade on its way. A new one cuts it short, and needs what it would tidy away. */
let latest: ViewTransition | null = null;

/** One look fades into the next, where somebody sees it and wants to. */
export function smoothThemeSwap(swap: () => void): void {
  if (document.hidden || document.body.classList.contains('perf') || get('reduceMotion')) {
    swap();
    return;
  }
  const { classList } = document.documentElement;
  classList.add('theme-vt');
  const transition = document.startViewTransition(swap);
  latest = transition;
  const fading = new AbortController();
  const end = () => {
    fading.abort();
    if (latest === transition) classList.remove('theme-vt');
  };
  // Another change may cut this one short.
  transition.ready.catch(() => {});
  transition.finished.then(end, end);

  // A fading page takes no presses: the first one ends the fade and is passed on.
  const press = () => {
    transition.skipTransition();
    window.addEventListener('click', passOn, { capture: true, once: true });
  };
  window.addEventListener('pointerdown', press, { capture: true, signal: fading.signal });
}

function passOn(click: MouseEvent): void {
  if (click.target !== document.documentElement) return;
  const target = document.elementFromPoint(click.clientX, click.clientY);
  target?.dispatchEvent(new MouseEvent('click', click));
}
