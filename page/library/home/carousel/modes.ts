/** The carousel shows My Wave or the songs heard last, as far as the listener allows each. */

import { getAdv } from '../../../shell/base';

export type HomeMode = 'wave' | 'recent';

export const MODE_NAMES: Record<HomeMode, string> = { wave: 'My Wave', recent: 'Jump back in' };

const MODE_KEY = 'plovik_home_pane';
const SWITCHES: Record<HomeMode, string> = { wave: 'my_wave', recent: 'jump_back' };

export function availableModes(): HomeMode[] {
  return (['wave', 'recent'] as const).filter((mode) => getAdv(SWITCHES[mode]));
}

/** One that was switched off gives way to the other for good. */
export function homeMode(): HomeMode | undefined {
  const stored = localStorage.getItem(MODE_KEY) === 'recent' ? 'recent' : 'wave';
  const modes = availableModes();
  if (modes.includes(stored)) return stored;
  if (modes[0]) storeHomeMode(modes[0]);
  return modes[0];
}

export function storeHomeMode(mode: HomeMode): void {
  localStorage.setItem(MODE_KEY, mode);
}
