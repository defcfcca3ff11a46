/** A song of the statistics as a song of the player again. */

import type { RankedSong } from '../../../shared/listens/figures';
import type { Platform, Track } from '../../../shared/track';
import { playTrack } from '../../player/start';

export function trackOf({ raw }: RankedSong): Track {
  const { id, t: title, a: artist, th: thumbnail, p, u: url, d: duration } = raw;
  return { id, title, artist, thumbnail, platform: p as Platform, url, duration };
}

export function playRanked(songs: readonly RankedSong[], index: number): void {
  const tracks = songs.map(trackOf);
  void playTrack(tracks[index], tracks, index);
}
