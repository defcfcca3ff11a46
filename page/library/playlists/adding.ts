/** Songs that go into a playlist: each once, and the listener is told. */

import type { Track } from '../../../shared/track';
import type { Playlist } from '../../shell/records';
import { showToast } from '../../shell/toasts';
import { type OwnText, Tm } from '../../shell/words';

/** By the id alone: a video is the same on YouTube and on YouTube Music. */
export function songsMissingIn(tracks: readonly Track[], wanted: readonly Track[]): Track[] {
  const ids = new Set(tracks.map(({ id }) => id));
  return wanted.filter(({ id }) => !id || ids.size < ids.add(id).size);
}

export function sayAdded(count: number, { name }: Playlist, wordsForOne: OwnText = 'Added to "{0}"'): void {
  showToast(
    count === 1 ? Tm(wordsForOne, [name]) : Tm('Added {0} tracks to "{1}"', [count, name]),
    'success',
  );
}
