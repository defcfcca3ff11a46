// @vitest-environment happy-dom

import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { emit } from '../../shell/events';
import { state } from '../../shell/state';
import { beat, setUpBeat } from './beat';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('the bars move while music plays in a window that is seen, and where nothing has to stand still', () => {
  const bars = beat();
  document.body.replaceChildren(bars);
  const moves = () => {
    const before = bars.innerHTML;
    vi.advanceTimersByTime(1200);
    return bars.innerHTML !== before;
  };
  const reduceMotion = (isOn: boolean) =>
    document.documentElement.classList.toggle('force-reduced-motion', isOn);
  setUpBeat();
  expect(moves()).toBe(false);
  state.isPlaying = true;
  emit('plovik:play-state');
  expect(moves()).toBe(true);
  reduceMotion(true);
  expect(moves()).toBe(false);
  reduceMotion(false);
  expect(moves()).toBe(true);
  state.isWindowVisible = false;
  vi.advanceTimersByTime(1200);
  expect(vi.getTimerCount()).toBe(0);
  state.isWindowVisible = true;
  emit('plovik:window-shown');
  expect(moves()).toBe(true);
  state.isPlaying = false;
  vi.advanceTimersByTime(1200);
  expect(moves()).toBe(false);
});
