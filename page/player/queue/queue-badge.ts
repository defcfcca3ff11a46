/** After every change of the queue: tells the page, shows the count, saves, and redraws an open queue. */

import { el } from '../../shell/elements';
import { emit } from '../../shell/events';
import { state } from '../../shell/state';
import { isQueueDrawn, renderQueueView } from '../neighbours';
import { scheduleQueueSave } from './queue-store';

let redraw = 0;

export function updateQueueBadge(): void {
  emit('plovik:queue');
  const count = state.queue.length;
  if (el.queueCount) {
    el.queueCount.textContent = String(count);
    el.queueCount.classList.toggle('hidden', count === 0);
  }
  scheduleQueueSave();
  if (redraw || !state.isRightPanelOpen || state.drawerTab !== 'queue') return;
  redraw = requestAnimationFrame(() => {
    redraw = 0;
    // A plain skip moves only the highlight.
    if (!isQueueDrawn(state.queue)) renderQueueView();
  });
}
