/** Songs that the listener puts into the queue. Copies go in: a song can stand there twice. */

import { isSameTrack } from '../../../shared/songs/track-id';
import type { Track } from '../../../shared/track';
import { ownQueueEnd } from '../../player/queue/queue';
import { updateQueueBadge } from '../../player/queue/queue-badge';
import { shuffleBag } from '../../player/queue/shuffle';
import { playTrack } from '../../player/start';
import { state } from '../../shell/state';
import { showToast } from '../../shell/toasts';
import { Tm } from '../../shell/words';
import { renderQueueView } from './play-views';

export function playSongNext(track: Track): void {
  const { queue, queueIndex } = state;
  const playing = queue[queueIndex];
  if (!playing) {
    void playTrack(track);
    return;
  }
  if (isSameTrack(playing, track)) {
    showToast(Tm('Already in the queue'));
    return;
  }
  const entry = { ...track };
  const rest = queue.slice(queueIndex + 1).filter((other) => !isSameTrack(other, track));
  // A new list, so that an open queue is drawn again. To shuffle it is still the one that it has been through.
  state.queue = [...queue.slice(0, queueIndex + 1), entry, ...rest];
  if (shuffleBag.queue === queue) shuffleBag.queue = state.queue;
  shuffleBag.next.push(entry);
  updateQueueBadge();
  showToast(Tm('Playing next'), 'success');
}

/** A song that has played already can come again; one that waits can't, unless the player added it by itself. */
export function addSongToQueue(track: Track): void {
  const { queue, queueIndex } = state;
  const waiting = queue.findIndex((entry, index) => index > queueIndex && isSameTrack(entry, track));
  if (queue[waiting]?._auto) {
    queue.splice(waiting, 1);
  } else if (waiting >= 0 || isSameTrack(queue[queueIndex], track)) {
    showToast(Tm('Already in the queue'));
    return;
  }
  queue.splice(ownQueueEnd(queue, queueIndex), 0, { ...track });
  updateQueueBadge();
  if (state.isRightPanelOpen && state.drawerTab === 'queue') renderQueueView();
  showToast(Tm('Added to queue'), 'success');
}
