/** What is deleted leaves the screen at once, and the storage only when the time to take it back is over. */

import { showToast } from '../../shell/toasts';
import { type OwnText, Tm } from '../../shell/words';

interface Deletion {
  commit(): void;
  undo(): void;
  /** The lists were read again from the storage, which still holds the item. */
  reapply(): void;
}

const UNDO_MS = 6000;

/** Outlasts the toast, so that its button never outlives what it does. */
export const undoDelete = createUndoDelete({ delay: UNDO_MS + 500 });

export function offerUndo(message: OwnText, deletion: Deletion): void {
  showToast(Tm(message), 'info', UNDO_MS, { label: Tm('Undo'), run: undoDelete.start(deletion) });
}

/** One deletion waits at a time; the next one commits it. */
function createUndoDelete({ delay }: { delay: number }) {
  let waiting: Deletion | null = null;
  let timer = 0;

  function take(): Deletion | null {
    const taken = waiting;
    waiting = null;
    clearTimeout(timer);
    return taken;
  }
  const flush = () => take()?.commit();

  return {
    flush,
    reapply: () => waiting?.reapply(),
    /** Answers how to take it back, which does nothing once it is too late. */
    start(deletion: Deletion): () => void {
      flush();
      waiting = deletion;
      timer = window.setTimeout(flush, delay);
      return () => {
        if (waiting === deletion) take()?.undo();
      };
    },
  };
}
