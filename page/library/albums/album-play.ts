/** Plays an album from one of its songs: that one at once, the others as soon as they are found. */

import type { AlbumTrack } from '../../../shared/artists-and-albums';
import { getTrackNormalizedKey } from '../../../shared/songs/song-key';
import { isSameTrack } from '../../../shared/songs/track-id';
import type { Track } from '../../../shared/track';
import { ownQueueEnd } from '../../player/queue/queue';
import { updateQueueBadge } from '../../player/queue/queue-badge';
import { currentAlbumPlayRunId, nextAlbumRun, playTrack } from '../../player/start';
import { searchSongs } from '../../player/stream/lookup';
import { soundFirst } from '../../player/stream/sound-first';
import { pool } from '../../shell/base';
import type { PageAlbum } from '../../shell/records';
import { state } from '../../shell/state';
import { showToast } from '../../shell/toasts';
import { Tm, Tn } from '../../shell/words';
import { resolveAlbumTrack } from './album-lookup';
import { episodeQueries, isEpisodeAlbum, pickEpisode } from './episodes';

/** A quick find shows no message. */
const PATIENCE_MS = 800;
const LOOKUPS_AT_ONCE = 4;

export async function playAlbumFrom(album: PageAlbum, songs: readonly AlbumTrack[], start = 0) {
  const song = songs[start];
  if (!song) return;
  const run = nextAlbumRun();
  const isOver = () => run !== currentAlbumPlayRunId;
  const isEpisode = isEpisodeAlbum(songs);

  const waiting = setTimeout(() => isOver() || showToast(Tm('Finding tracks…')), PATIENCE_MS);
  const first = await (isEpisode ? findEpisode(album, songs) : resolveAlbumTrack(album, song));
  clearTimeout(waiting);
  if (isOver()) return;
  if (!first) {
    showToast(Tm('This album does not exist'), 'warning');
    return;
  }
  state.myWaveActive = false;
  void playTrack(first, [first], 0, 'album');
  if (isEpisode) return;

  await soundFirst();
  const others = [...songs.slice(start + 1), ...songs.slice(0, start)];
  const finds = await pool(others, LOOKUPS_AT_ONCE, async (other) =>
    isOver() ? null : resolveAlbumTrack(album, other),
  );
  if (isOver()) return;
  for (const [index, other] of others.entries()) {
    const found = finds[index];
    if (found) joinQueue(found, other);
  }
  updateQueueBadge();
  const misses = finds.filter((found) => !found).length;
  if (misses) showToast(Tn(misses, '1 track not found', '{0} tracks not found'), 'warning');
}

/** The radio may have been quicker: the album comes before its songs, and takes the place of a copy among them. */
function joinQueue(found: Track, song: AlbumTrack): void {
  const { queue, queueIndex } = state;
  const key = getTrackNormalizedKey(song.artist, song.title);
  const copy = queue.findIndex(
    (entry, index) =>
      index > queueIndex &&
      entry._auto &&
      (isSameTrack(entry, found) || getTrackNormalizedKey(entry.artist, entry.title) === key),
  );
  if (copy >= 0) queue.splice(copy, 1);
  if (!queue.some((entry) => isSameTrack(entry, found)))
    queue.splice(ownQueueEnd(queue, queueIndex), 0, found);
}

async function findEpisode({ artist = '', title = '' }: PageAlbum, songs: readonly AlbumTrack[]) {
  for (const query of episodeQueries(artist, title)) {
    const pick = pickEpisode(title, songs, await searchSongs(query, state.platform));
    if (pick) return pick;
  }
  return null;
}
