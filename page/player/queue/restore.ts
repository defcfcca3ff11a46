/** At the start of the application: the queue, the song and the position that the last run ended with. */

import { el } from '../../shell/elements';
import { state } from '../../shell/state';
import { formatDuration } from '../../shell/widgets/duration';
import { beginLoad } from '../load';
import { updateNowPlayingUI } from '../now-playing/now-playing';
import { onTrackAudioTrackChange } from '../sound/settings/track-audio';
import { continueFrom } from '../stream/place';
import { beginList } from './queue';
import { allowQueueSaves, readQueueState } from './queue-store';

/** Shows the saved song, paused. Nothing is loaded until Play. */
export function restoreQueueState(): void {
  allowQueueSaves(true);
  const saved = readQueueState();
  if (!saved || state.currentTrack) return;
  beginList(saved.queue, saved.queueIndex, 'list');
  state.currentTrack = saved.currentTrack;
  beginLoad().isRestored = true;
  continueFrom(saved.position, 0);
  if (saved.currentTrack) updateNowPlayingUI(saved.currentTrack);
  if (el.timeCurrent) el.timeCurrent.textContent = formatDuration(saved.position);
  onTrackAudioTrackChange();
  // Draws the eye to the queue that came back.
  el.queueCount?.classList.add('restored');
}
