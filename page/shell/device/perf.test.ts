// @vitest-environment happy-dom

import { beforeEach, expect, test, vi } from 'vitest';
import type { MachineProfile } from '../../../shared/machine';
import { on } from '../events';
import { readDeviceProfile, SelvoPerf } from './perf';

beforeEach(() => {
  localStorage.clear();
  vi.stubGlobal('devicePixelRatio', 3);
});

function read(machine: Partial<MachineProfile>, compositing = '') {
  vi.stubGlobal('hostAPI', { machine: Object.freeze(machine), getGpuCompositing: async () => compositing });
  readDeviceProfile();
  return SelvoPerf;
}

test.each([
  ['eco', 30, 1, true],
  ['balanced', 60, 2, false],
  ['max', 0, 3, false],
] as const)('a machine of tier %s animates accordingly', (tier, fpsCap, dpr, perf) => {
  const profile = read({ tier });
  expect([profile.fpsCap(), profile.dpr(), profile.perf()]).toEqual([fpsCap, dpr, perf]);
  expect(document.documentElement.dataset.tier).toBe(tier);
});

test('what was chosen by hand wins over the tier', () => {
  localStorage.setItem('plovik_perf_mode', '0');
  localStorage.setItem('plovik_fps_cap', '24');
  const profile = read({ tier: 'eco' });
  expect([profile.fpsCap(), profile.perf()]).toEqual([24, false]);
  localStorage.setItem('plovik_fps_cap', 'fast');
  expect(profile.fpsCap()).toBe(0);

  profile.set('max');
  expect([read({ tier: 'eco' }).chosen, profile.tier]).toEqual(['max', 'max']);
  profile.set('turbo');
  expect([profile.chosen, profile.tier]).toEqual(['auto', 'eco']);
  expect(localStorage.getItem('selvo_perf_profile')).toBeNull();
});

test('a graphics processor that was not ready at the launch is asked about again', async () => {
  const changed = new Promise<void>((resolve) => on('selvo:perf', resolve, { once: true }));
  const machine = { cores: 8, ramGB: 8, gpuCompositing: false, tier: 'eco' } as const;
  expect(read(machine, 'enabled_on').tier).toBe('eco');
  await changed;
  expect([SelvoPerf.tier, SelvoPerf.auto, SelvoPerf.chosen]).toEqual(['balanced', 'balanced', 'auto']);
});
