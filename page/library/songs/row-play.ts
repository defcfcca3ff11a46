/** What a click on a song row plays, and with which queue. */

import { isSameTrack } from '../../../shared/songs/track-id';
import type { Track } from '../../../shared/track';
import { playTrack } from '../../player/start';
import { state } from '../../shell/state';
import { playAlbumRow } from '../albums/album-songs';
import { currentPlaylist } from '../playlists/playlists';
import { sortTracksFor } from './sort-menus';
import type { RowSong } from './track-row';

export function playRow(song: RowSong): void {
  const { track, context } = song;
  if (context === 'album') {
    playAlbumRow(song.index);
    return;
  }
  if (context !== 'queue') state.myWaveActive = false;
  if (context === 'search' && state.queue[state.queueIndex]) {
    playFoundSong(track);
    return;
  }
  const list = listOf(song);
  void playTrack(track, list, placeIn(list, song), context);
}

/** A song that stands in a list twice plays from the copy that was clicked. */
function placeIn(list: readonly Track[], { track, index }: RowSong): number {
  if (list[index] === track) return index;
  const own = list.indexOf(track);
  const same = own >= 0 ? own : list.findIndex((other) => isSameTrack(other, track));
  return same >= 0 ? same : index;
}

/** A search inside a list narrows what is seen, not what plays. */
function listOf({ context, tracks }: RowSong): readonly Track[] {
  switch (context) {
    case 'favorites':
      return sortTracksFor('favorites', state.favorites);
    case 'playlist': {
      const playlist = currentPlaylist();
      return playlist ? sortTracksFor('playlist', playlist.tracks) : tracks;
    }
    case 'artist':
      return state.currentArtistData?.tracks.length ? state.currentArtistData.tracks : tracks;
    case 'queue':
      return state.queue;
    default:
      return tracks;
  }
}

/** A found song joins what plays already: the rest of the queue follows it. */
function playFoundSong(track: Track): void {
  const { queue, queueIndex } = state;
  const isPlaying = isSameTrack(queue[queueIndex], track);
  const heard = queue.slice(0, queueIndex + 1);
  const rest = queue.slice(queueIndex + 1).filter((entry) => !isSameTrack(entry, track));
  if (isPlaying) void playTrack(track, queue, queueIndex, 'search');
  else void playTrack(track, [...heard, track, ...rest], queueIndex + 1, 'search');
}
