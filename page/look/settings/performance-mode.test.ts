// @vitest-environment happy-dom

import { beforeEach, expect, test, vi } from 'vitest';
import type { Tier } from '../../../shared/machine';
import { SelvoPerf } from '../../shell/device/perf';
import { findElements } from '../../shell/elements';
import { setUpPerformanceMode } from './performance-mode';

// It would draw the player, which isn't there.
vi.mock('../../player/sound/render-loop');

const battery = Object.assign(new EventTarget(), { charging: true });
const charge = (charging: boolean) => {
  battery.charging = charging;
  battery.dispatchEvent(new Event('chargingchange'));
};

beforeEach(() => {
  localStorage.clear();
  Object.assign(navigator, { getBattery: async () => battery });
  document.body.innerHTML = `
    <button id="btn-perf-mode"></button>
    <div id="setting-battery-saver"><button id="btn-battery-saver"></button></div>
    ${[0, 60, 30].map((fps) => `<button class="fps-btn" data-fps="${fps}"></button>`).join('')}`;
  findElements();
});

async function open(tier: Tier) {
  SelvoPerf.tier = tier;
  setUpPerformanceMode();
  await vi.waitFor(() => expect(document.querySelector('#btn-battery-saver.active')).not.toBeNull());
  return document.querySelector<HTMLElement>('#btn-perf-mode');
}
const isOn = () => document.body.classList.contains('perf');
const frameRate = () => document.querySelector<HTMLElement>('.fps-btn.active')?.dataset.fps;

test('a slow computer starts in performance mode until the listener turns it off', async () => {
  const button = await open('eco');
  expect([isOn(), button?.className, frameRate()]).toEqual([true, 'active', '30']);
  button?.click();
  expect([isOn(), localStorage.getItem('plovik_perf_mode')]).toEqual([false, '0']);
});

test('a change of the device profile is followed', async () => {
  const button = await open('balanced');
  expect([isOn(), frameRate()]).toEqual([false, '60']);
  SelvoPerf.set('eco');
  expect([isOn(), button?.className, frameRate()]).toEqual([true, 'active', '30']);
  SelvoPerf.set('max');
  expect([isOn(), frameRate()]).toEqual([false, '0']);
});

test('on its battery a computer stays in performance mode, whatever the switch says', async () => {
  const button = await open('balanced');
  charge(false);
  expect([isOn(), button?.className]).toEqual([true, '']);
  button?.click();
  button?.click();
  expect(isOn()).toBe(true);
  charge(true);
  expect(isOn()).toBe(false);
});
