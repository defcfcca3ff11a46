/** The lists that playing fills: what was heard, and what comes next. */

import type { Track } from '../../../shared/track';
import { el } from '../../shell/elements';
import { whenShown } from '../../shell/layout/views';
import { state } from '../../shell/state';
import { renderTracks } from './track-list';

let drawnQueue: { list: readonly Track[]; length: number } | null = null;

export function renderHistoryView(): void {
  renderTracks(el.historyTracksList, state.history, 'history');
}

export function renderQueueView(): void {
  renderTracks(el.queueTracksList, state.queue, 'queue');
  drawnQueue = { list: state.queue, length: state.queue.length };
}

/** Whether the queue on screen is this very list at this length: a skip then moves only the playing mark. */
export function isQueueDrawn(queue: readonly Track[]): boolean {
  return drawnQueue?.list === queue && drawnQueue.length === queue.length;
}

export function setUpPlayViews(): void {
  whenShown('history', renderHistoryView);
}
