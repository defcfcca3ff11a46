// @vitest-environment happy-dom

import { expect, test } from 'vitest';
import { smoothThemeSwap } from './theme-fade';

test('a fade keeps its pace until it ends, also when it cut another short', async () => {
  const ends: (() => void)[] = [];
  document.startViewTransition = () => {
    const finished = new Promise<void>((resolve) => ends.push(resolve));
    return { ready: finished, finished } as ViewTransition;
  };
  const isFading = () => document.documentElement.classList.contains('theme-vt');
  const seen: boolean[] = [];
  smoothThemeSwap(() => {});
  smoothThemeSwap(() => {});
  for (const end of ends) {
    end();
    await new Promise((done) => setTimeout(done));
    seen.push(isFading());
  }
  expect(seen).toEqual([true, false]);
});

test('a fade that is cut short leaves the next one its picture', () => {
  const swaps: (() => void)[] = [];
  const ready = Promise.resolve();
  document.startViewTransition = (swap) => {
    swaps.push(swap as () => void);
    return { ready, finished: ready } as ViewTransition;
  };
  smoothThemeSwap(() => {});
  smoothThemeSwap(() => {});
  // The engine still swaps for the first, before it takes the picture for the second.
  swaps[0]?.();
  expect(document.documentElement.style.viewTransitionName).toBe('root');
});
