import { expect, test, vi } from 'vitest';
import { type MachineSources, readMachine } from './read-machine';

const sources = (changes: Partial<MachineSources>): MachineSources => ({
  graphics: async () => ({ gpuDevice: [] }),
  gpuCompositing: () => 'enabled',
  refreshRate: () => 60,
  ...changes,
});

test('prefers the strong graphics device over the active one', async () => {
  const gpuDevice = [
    { vendorId: 0x8086, active: true, deviceString: 'Integrated' },
    { vendorId: 0x10de, active: false, driverVendor: 'NVIDIA' },
  ];
  const machine = await readMachine(sources({ graphics: async () => ({ gpuDevice }) }));
  expect(machine).toMatchObject({ gpuVendor: 0x10de, gpu: 'NVIDIA', gpuCompositing: true });
});

test.each([
  [59.94, 60],
  [143.9, 144],
  [0, 60],
])('a display at %d Hz counts as %d', async (rate, refresh) => {
  expect(await readMachine(sources({ refreshRate: () => rate }))).toMatchObject({ refresh });
});

test('asks about compositing only once the graphics process has answered', async () => {
  let started = false;
  const machine = await readMachine(
    sources({
      graphics: async () => {
        started = true;
        return {};
      },
      gpuCompositing: () => (started ? 'enabled_on' : 'disabled_software'),
    }),
  );
  expect(machine.gpuCompositing).toBe(true);
});

test('a machine that answers nothing still gets a profile', async () => {
  vi.useFakeTimers();
  const fail = () => {
    throw new Error('no answer');
  };
  const reading = readMachine(
    sources({ graphics: () => new Promise(() => {}), gpuCompositing: fail, refreshRate: fail }),
  );
  await vi.advanceTimersByTimeAsync(800);
  expect(await reading).toMatchObject({ gpuVendor: 0, gpu: '', gpuCompositing: true, refresh: 60 });
  vi.useRealTimers();
});
