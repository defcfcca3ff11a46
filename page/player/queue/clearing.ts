/** The buttons that empty the listening history and the queue. */

import { isSameTrack } from '../../../shared/songs/track-id';
import { byId } from '../../shell/elements';
import { state } from '../../shell/state';
import { showToast } from '../../shell/toasts';
import { Tm } from '../../shell/words';
import { setHistory } from './histories';
import { emptyQueue } from './queue';

/** How long a deletion can be taken back. */
const UNDO_MS = 6000;

function clearHistory(): void {
  const cleared = state.history;
  if (!cleared.length) return;
  setHistory([]);
  const undo = () => {
    const heardSince = state.history;
    const old = cleared.filter((song) => !heardSince.some((heard) => isSameTrack(heard, song)));
    setHistory([...heardSince, ...old]);
  };
  showToast(Tm('History cleared'), 'info', UNDO_MS, { label: Tm('Undo'), run: undo });
}

function clearQueue(): void {
  const gone = state.queue.length - (state.currentTrack ? 1 : 0);
  emptyQueue();
  if (gone > 0) showToast(Tm('Queue cleared'), 'success');
}

export function setUpClearing(): void {
  byId('btn-clear-history')?.addEventListener('click', clearHistory);
  byId('btn-clear-queue')?.addEventListener('click', clearQueue);
}
