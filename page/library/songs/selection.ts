/** Which songs are picked while a list is in multi-select. */

import { SongSet } from '../../../shared/songs/song-set';
import type { Track } from '../../../shared/track';

export type SelectableList = 'favorites' | 'playlist';

interface MultiSelect {
  /** Null while multi-select is off. */
  context: SelectableList | null;
  /** In the order of picking. Two copies of a song are picked together. */
  picked: SongSet;
}

export const multiSel: MultiSelect = { context: null, picked: new SongSet() };

export function isSelected(track: Track): boolean {
  return multiSel.picked.has(track);
}
