/** Songs that the listener puts into the queue. Copies go in: a song can stand there twice. */

import { isSameTrack } from '../../../shared/songs/track-id';
import type { Track } from '../../../shared/track';
import { dropWaiting, queueLater, queueNext } from '../../player/queue/queue';
import { playTrack } from '../../player/start';
import { state } from '../../shell/state';
import { showToast } from '../../shell/toasts';
import { Tm } from '../../shell/words';

export function playSongNext(track: Track): void {
  const playing = state.queue[state.queueIndex];
  if (!playing) {
    void playTrack(track);
    return;
  }
  if (isSameTrack(playing, track)) {
    showToast(Tm('Already in the queue'));
    return;
  }
  dropWaiting((entry) => isSameTrack(entry, track));
  queueNext({ ...track });
  showToast(Tm('Playing next'), 'success');
}

/** A song that has played already can come again; one that waits can't, unless the player added it by itself. */
export function addSongToQueue(track: Track): void {
  const { queue, queueIndex } = state;
  const waiting = queue.find((entry, index) => index > queueIndex && isSameTrack(entry, track));
  if (waiting ? !waiting._auto : isSameTrack(queue[queueIndex], track)) {
    showToast(Tm('Already in the queue'));
    return;
  }
  dropWaiting((entry) => entry === waiting);
  queueLater([{ ...track }]);
  showToast(Tm('Added to queue'), 'success');
}
