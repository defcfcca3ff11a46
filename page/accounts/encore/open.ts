import type { Period } from '../../../shared/listens/figures';
import { showToast } from '../../shell/toasts';
import { Tm } from '../../shell/words';

/** Opens the Encore story, which is loaded for it. Does nothing while it is open. */
export function openEncore(period: Period = 'month'): void {
  import('./story/story')
    .then(({ openStory }) => openStory(period))
    .catch((error) => {
      console.error('Encore did not open:', error);
      showToast(Tm("Couldn't open Encore"), 'error');
    });
}
