// @vitest-environment happy-dom

import { beforeEach, expect, test, vi } from 'vitest';
import { coverWhileBooting, keepGround } from './boot-cover';

const LAST_TIME = 'rgb(20, 30, 40)';
const NOW = 'rgb(200, 210, 220)';

const cover = () => document.querySelector<HTMLElement>('html > div');

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('hostAPI', {});
  localStorage.setItem('plovik_boot_bg', LAST_TIME);
  document.body.style.backgroundColor = NOW;
});

test.each([
  ['the page is ready', () => window.dispatchEvent(new Event('plovik:ready'))],
  ['a page that never gets ready has been waited for', () => vi.advanceTimersByTime(8000)],
])('the last colour covers the page until %s', (_, end) => {
  coverWhileBooting();
  expect(cover()?.style).toMatchObject({ position: 'fixed', background: LAST_TIME });
  end();
  vi.advanceTimersByTime(200);
  expect(cover()).toBeNull();
  expect(localStorage.getItem('plovik_boot_bg')).toBe(NOW);
});

test('a look that was chosen on another page covers the next start', () => {
  keepGround('#f5f3ee');
  coverWhileBooting();
  expect(cover()?.style.background).toBe('#f5f3ee');
});
