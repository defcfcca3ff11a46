/** What a click on a song row plays, and with which queue. */

import { isSameTrack } from '../../../shared/songs/track-id';
import type { Track } from '../../../shared/track';
import { playEntry, playFound, playList } from '../../player/start';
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
  if (context === 'queue') {
    void playEntry(placeIn(state.queue, song), 'listener');
    return;
  }
  if (context === 'search' && state.queue[state.queueIndex]) {
    void playFound(track);
    return;
  }
  const songs = listOf(song);
  void playList({ songs, from: placeIn(songs, song), as: context });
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
    default:
      return tracks;
  }
}
