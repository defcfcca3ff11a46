import type { Work } from '../../../shared/sync/items';

const SLICE_MS = 8;

/** Lets clicks and frames in. Unlike a timer, it isn't slowed down while the window is out of sight. */
export function nextTurn(): Promise<void> {
  return new Promise((resolve) => {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = () => {
      port1.close();
      resolve();
    };
    port2.postMessage(null);
  });
}

/** Whatever follows the work starts in a turn of its own, unless the work was short. */
export async function inSlices<Result>(work: Work<Result>): Promise<Result> {
  for (let until = performance.now() + SLICE_MS; ; ) {
    const step = work.next();
    if (performance.now() > until) {
      await nextTurn();
      until = performance.now() + SLICE_MS;
    }
    if (step.done) return step.value;
  }
}
