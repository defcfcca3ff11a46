/** The lists that playing fills: what was heard, and what comes next. */

import type { Track } from '../../../shared/track';
import { byId } from '../../shell/elements';
import { on } from '../../shell/events';
import { whenShown } from '../../shell/layout/views';
import { state } from '../../shell/state';
import { ROW_HEIGHT } from './list-window';
import { renderTracks } from './track-list';

let drawnQueue: { list: readonly Track[]; length: number } | null = null;
let redraw = 0;

export function renderHistoryView(): void {
  renderTracks(byId('history-tracks-list'), state.history, 'history');
}

export function renderQueueView(): void {
  renderTracks(byId('queue-tracks-list'), state.queue, 'queue');
  drawnQueue = { list: state.queue, length: state.queue.length };
}

/** Whether the queue on screen is this very list at this length: a skip then moves only the playing mark. */
function isQueueDrawn(queue: readonly Track[]): boolean {
  return drawnQueue?.list === queue && drawnQueue.length === queue.length;
}

function isQueueShown(): boolean {
  return state.isRightPanelOpen && state.drawerTab === 'queue';
}

function redrawQueueSoon(): void {
  if (redraw || !isQueueShown()) return;
  redraw = requestAnimationFrame(() => {
    redraw = 0;
    if (!isQueueDrawn(state.queue)) renderQueueView();
  });
}

/** Songs already played stay above the current one. */
function showQueue(): void {
  renderQueueView();
  const pane = byId('drawer-queue');
  const list = byId('queue-tracks-list');
  if (!pane || !list || state.queueIndex <= 0) return;
  const listTop = list.getBoundingClientRect().top - pane.getBoundingClientRect().top + pane.scrollTop;
  pane.scrollTop = listTop + state.queueIndex * ROW_HEIGHT;
}

export function setUpPlayViews(): void {
  whenShown('history', renderHistoryView);
  on('plovik:history', () => state.currentView === 'history' && renderHistoryView());
  on('plovik:drawer', () => isQueueShown() && showQueue());
  on('plovik:queue', redrawQueueSoon);
  on('plovik:song-renamed', () => isQueueShown() && renderQueueView());
}
