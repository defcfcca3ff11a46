import { expect, test } from 'vitest';
import { type MachineProfile, suggestTier } from './machine';

const nvidia = 0x10de;
const intel = 0x8086;

test.each<[Partial<MachineProfile>, string]>([
  [{}, 'eco'],
  [{ cores: 2, ramGB: 64, gpuVendor: nvidia }, 'eco'],
  [{ cores: 4, ramGB: 3 }, 'eco'],
  [{ cores: 16, ramGB: 64, gpuVendor: nvidia, gpuCompositing: false }, 'eco'],
  [{ cores: 4, ramGB: 0 }, 'balanced'],
  [{ cores: 4, ramGB: 8, gpuVendor: intel }, 'balanced'],
  [{ cores: 8, ramGB: 16, gpuVendor: intel }, 'balanced'],
  [{ cores: 8, ramGB: 14, gpuVendor: nvidia }, 'balanced'],
  [{ cores: 8, ramGB: 15, gpuVendor: nvidia }, 'max'],
  [{ cores: 8, ramGB: 16, appleSilicon: true }, 'max'],
  [{ cores: 12, ramGB: 16, gpuVendor: intel }, 'max'],
])('%o is a machine of tier %s', (machine, tier) => {
  expect(suggestTier(machine)).toBe(tier);
});
