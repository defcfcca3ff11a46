/** Takes one of the listener's own files out of the library. */

import type { Track } from '../../shared/track';
import { setHistory } from '../player/queue/histories';
import { dropFromQueue } from '../player/queue/queue';
import { api } from '../shell/api';
import { state } from '../shell/state';
import { showToast } from '../shell/toasts';
import { Tm } from '../shell/words';
import { saveFavorites, showFavorites } from './favorites/favorites';
import { renderLocalView } from './local-files';
import type { RowSong } from './songs/track-row';

/** The song also leaves the queue, where Next would find it, and the list in which the listener removed it. */
export async function removeOwnFile({ track, context }: Pick<RowSong, 'track' | 'context'>): Promise<void> {
  try {
    const answer = await api('POST /api/library-remove', { body: { id: track.id } });
    if (!answer.success) throw new Error(answer.error);
  } catch (error) {
    console.warn('Failed to remove a file from the library:', error);
    showToast(Tm("Couldn't remove the file. Try again in a moment."), 'error');
    return;
  }
  const stays = ({ id, platform }: Track) => id !== track.id || platform !== 'local';
  state.localTracks = state.localTracks.filter(stays);
  dropFromQueue((entry) => !stays(entry));
  if (context === 'history') setHistory(state.history.filter(stays));
  if (context === 'favorites') {
    state.favorites = state.favorites.filter(stays);
    saveFavorites();
    showFavorites();
  }
  await renderLocalView(false);
  showToast(Tm('Removed from library'));
}
