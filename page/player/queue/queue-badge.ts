/** After every change of the queue: tells the page, shows the count and saves. */

import { el } from '../../shell/elements';
import { emit } from '../../shell/events';
import { state } from '../../shell/state';
import { scheduleQueueSave } from './queue-store';

export function updateQueueBadge(): void {
  emit('plovik:queue');
  const count = state.queue.length;
  if (el.queueCount) {
    el.queueCount.textContent = String(count);
    el.queueCount.classList.toggle('hidden', count === 0);
  }
  scheduleQueueSave();
}
