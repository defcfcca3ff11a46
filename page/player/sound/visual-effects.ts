import { el } from '../../shell/elements';
import { state } from '../../shell/state';

/** The cover can turn like a record while it plays. */
export function applyVisualEffects(): void {
  const { vinylSpin } = state.vfx;
  el.coverContainer?.classList.toggle('vinyl-mode', vinylSpin);
  el.coverContainer?.classList.toggle('spinning', vinylSpin && state.isPlaying);
}
