/**
 * How much the computer spends on what isn't the music itself. A tier only sets defaults for the animated
 * parts: a frame rate or performance mode chosen in Settings wins, and the sound is never touched.
 */

import { type MachineProfile, suggestTier, type Tier } from '../../../shared/machine';
import { emit } from '../events';

const TIER_KEY = 'selvo_perf_profile';

interface TierDefaults {
  /** Frames a second; 0 stands for the screen's own rate. */
  fpsCap: number;
  /** Of the animated canvases. */
  sharpest: number;
}

const TIERS: Record<Tier, TierDefaults> = {
  eco: { fpsCap: 30, sharpest: 1 },
  balanced: { fpsCap: 60, sharpest: 2 },
  max: { fpsCap: 0, sharpest: Number.POSITIVE_INFINITY },
};

export const SelvoPerf = {
  /** In force now. */
  tier: 'balanced' as Tier,
  /** What the machine suggests. */
  auto: 'balanced' as Tier,
  chosen: 'auto' as Tier | 'auto',
  machine: {} as Partial<MachineProfile>,

  /** Frames a second for everything animated; 0 stands for the screen's own rate. */
  fpsCap(): number {
    const stored = localStorage.getItem('plovik_fps_cap');
    return stored === null ? TIERS[this.tier].fpsCap : Number.parseInt(stored, 10) || 0;
  },

  /** The pixel density of the animated canvases. */
  dpr(): number {
    return Math.min(window.devicePixelRatio || 1, TIERS[this.tier].sharpest);
  },

  /** Whether performance mode is on unless the listener turned it off. */
  perf(): boolean {
    return this.tier === 'eco' && localStorage.getItem('plovik_perf_mode') !== '0';
  },

  /** Chooses a tier by hand; whatever isn't one leaves the choice to the machine. */
  set(value: string): void {
    this.chosen = isTier(value) ? value : 'auto';
    followChoice();
    if (this.chosen === 'auto') localStorage.removeItem(TIER_KEY);
    else localStorage.setItem(TIER_KEY, this.chosen);
    emit('selvo:perf');
  },
};

/** Before anything reads a setting. */
export function readDeviceProfile(): void {
  const machine: Partial<MachineProfile> = { ...(window.hostAPI?.machine ?? guessMachine()) };
  const stored = localStorage.getItem(TIER_KEY);
  SelvoPerf.machine = machine;
  SelvoPerf.auto = isTier(machine.tier) ? machine.tier : 'balanced';
  SelvoPerf.chosen = isTier(stored) ? stored : 'auto';
  followChoice();
  if (machine.gpuCompositing === false) void askAboutGraphicsAgain();
}

function followChoice(): void {
  const { chosen, auto } = SelvoPerf;
  SelvoPerf.tier = chosen === 'auto' ? auto : chosen;
  document.documentElement.dataset.tier = SelvoPerf.tier;
}

/** In a plain browser there is no host to read the machine. */
function guessMachine(): Partial<MachineProfile> {
  const { hardwareConcurrency: cores = 4, deviceMemory: ramGB = 4 } = navigator as Navigator & {
    deviceMemory?: number;
  };
  return { cores, ramGB, tier: cores <= 4 || ramGB <= 3 ? 'eco' : 'balanced' };
}

/** Asked too early in a launch, the engine can say that the graphics processor has no part in drawing. */
async function askAboutGraphicsAgain(): Promise<void> {
  const answer = await window.hostAPI?.getGpuCompositing().catch(() => '');
  if (!answer?.startsWith('enabled')) return;
  const { machine } = SelvoPerf;
  machine.gpuCompositing = true;
  machine.tier = suggestTier(machine);
  SelvoPerf.auto = machine.tier;
  if (SelvoPerf.chosen === 'auto' && SelvoPerf.tier !== machine.tier) SelvoPerf.set('auto');
  else emit('selvo:perf');
}

function isTier(value: unknown): value is Tier {
  return typeof value === 'string' && Object.hasOwn(TIERS, value);
}
