/** Which songs are picked while a list is in multi-select. */

import { getTrackCanonicalId } from '../../../shared/songs/track-id';
import type { Track } from '../../../shared/track';

export type SelectableList = 'favorites' | 'playlist';

interface MultiSelect {
  /** Null while multi-select is off. */
  context: SelectableList | null;
  /** In the order of picking. By canonical id: two copies of a song are picked together. */
  tracks: Map<string, Track>;
}

export const multiSel: MultiSelect = { context: null, tracks: new Map() };

export function isSelected(track: Track): boolean {
  return multiSel.tracks.has(getTrackCanonicalId(track));
}
