/** Plays an album from one of its songs: that one at once, the others as soon as they are found. */

import type { AlbumTrack } from '../../../shared/artists-and-albums';
import { getTrackNormalizedKey } from '../../../shared/songs/song-key';
import { isSameTrack } from '../../../shared/songs/track-id';
import type { Track } from '../../../shared/track';
import { dropWaiting, newWish, queueLater, queueRun } from '../../player/queue/queue';
import { playList } from '../../player/start';
import { searchSongs } from '../../player/stream/lookup';
import { soundFirst } from '../../player/stream/sound-first';
import { pool } from '../../shell/base';
import type { PageAlbum } from '../../shell/records';
import { state } from '../../shell/state';
import { showToast } from '../../shell/toasts';
import { Tm, Tn } from '../../shell/words';
import { dedupeTracks } from '../playlists/duplicates';
import { resolveAlbumTrack } from './album-lookup';
import { episodeQueries, isEpisodeAlbum, pickEpisode } from './episodes';

/** A quick find shows no message. */
const PATIENCE_MS = 800;
const LOOKUPS_AT_ONCE = 4;

export async function playAlbumFrom(album: PageAlbum, songs: readonly AlbumTrack[], start = 0) {
  const song = songs[start];
  if (!song) return;
  const wish = newWish();
  const isEpisode = isEpisodeAlbum(songs);

  const waiting = setTimeout(() => wish.aborted || showToast(Tm('Finding tracks…')), PATIENCE_MS);
  const first = await (isEpisode ? findEpisode(album, songs) : resolveAlbumTrack(album, song));
  clearTimeout(waiting);
  if (wish.aborted) return;
  if (!first) {
    showToast(Tm('This album does not exist'), 'warning');
    return;
  }
  void playList({ songs: [first], from: 0, as: 'album' });
  if (isEpisode) return;
  const { signal } = queueRun();

  await soundFirst();
  const others = [...songs.slice(start + 1), ...songs.slice(0, start)];
  const finds = await pool(others, LOOKUPS_AT_ONCE, async (other) =>
    signal.aborted ? null : resolveAlbumTrack(album, other),
  );
  if (signal.aborted) return;
  joinQueue(finds, others);
  const misses = finds.filter((found) => !found).length;
  if (misses) showToast(Tn(misses, '1 track not found', '{0} tracks not found'), 'warning');
}

/** The radio may have been quicker: the album comes before its songs, and takes the place of copies among them. */
function joinQueue(finds: readonly (Track | null)[], songs: readonly AlbumTrack[]): void {
  const found = finds.filter((find) => find !== null);
  const keys = new Set(songs.filter((_, index) => finds[index]).map(keyOf));
  const isFound = (entry: Track) => found.some((find) => isSameTrack(entry, find)) || keys.has(keyOf(entry));
  dropWaiting((entry) => Boolean(entry._auto) && isFound(entry));
  queueLater(dedupeTracks(found).filter((find) => !state.queue.some((entry) => isSameTrack(entry, find))));
}

const keyOf = ({ artist, title }: { artist: string; title: string }) => getTrackNormalizedKey(artist, title);

async function findEpisode({ artist = '', title = '' }: PageAlbum, songs: readonly AlbumTrack[]) {
  for (const query of episodeQueries(artist, title)) {
    const pick = pickEpisode(title, songs, await searchSongs(query, state.platform));
    if (pick) return pick;
  }
  return null;
}
