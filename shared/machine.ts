export type Tier = 'eco' | 'balanced' | 'max';

/** What the computer can do, read once at start; the tier only sets defaults that Settings can change. */
export interface MachineProfile {
  /** Logical processors, 0 where unknown. */
  cores: number;
  ramGB: number;
  cpu: string;
  /** PCI vendor id of the graphics device, 0 where unknown. */
  gpuVendor: number;
  gpu: string;
  /** The engine composes pages on the graphics processor. */
  gpuCompositing: boolean;
  appleSilicon: boolean;
  /** Hz */
  refresh: number;
  tier: Tier;
}

const NVIDIA = 0x10de;
const AMD = 0x1002;

export function isStrongGpuVendor(vendor: number | undefined): boolean {
  return vendor === NVIDIA || vendor === AMD;
}

export function suggestTier(machine: Partial<MachineProfile>): Tier {
  const cores = machine.cores ?? 0;
  const ramGB = machine.ramGB ?? 0;
  if (machine.gpuCompositing === false || cores <= 2 || (ramGB > 0 && ramGB < 4)) return 'eco';
  if (ramGB < 15) return 'balanced';
  const strongGraphics = isStrongGpuVendor(machine.gpuVendor) || machine.appleSilicon === true;
  return cores >= 12 || (cores >= 8 && strongGraphics) ? 'max' : 'balanced';
}
