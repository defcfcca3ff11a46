/** The first step arrives piece by piece, once there are fonts to show it in and somebody to see it. */

import { startShape } from './hero-shape';

const FONTS_MS = 1200;
const BREATH_MS = 250;
const LONGEST_HIDDEN_MS = 8000;
const SHAPE_DELAY_MS = 2600;
const INTRO_MS = 4200;

const wait = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms));

export async function playIntro(): Promise<void> {
  await Promise.race([document.fonts.ready, wait(FONTS_MS)]);
  await Promise.race([visible().then(() => wait(BREATH_MS)), wait(LONGEST_HIDDEN_MS)]);
  document.body.classList.add('intro');
  startShape(SHAPE_DELAY_MS);
  await wait(INTRO_MS);
  document.body.classList.add('intro-done');
}

function visible(): Promise<void> {
  if (document.visibilityState === 'visible') return Promise.resolve();
  return new Promise((resolve) => {
    document.addEventListener('visibilitychange', () => resolve(), { once: true });
  });
}
