import { getAdv } from '../../shell/base';

/** The listener's own choice; without one the system's counts. */
export function reducesMotion(): boolean {
  return getAdv('reduce_motion', matchMedia('(prefers-reduced-motion: reduce)').matches);
}

export function applyReducedMotionSetting(): void {
  document.documentElement.classList.toggle('force-reduced-motion', reducesMotion());
}
