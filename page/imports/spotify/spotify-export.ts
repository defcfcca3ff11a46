/** The files of Spotify's "Download your data": library, playlists and listening history. */

import type { ImportSong } from '../../../shared/imports';
import { isRecord } from '../../shell/base';
import type { Library } from '../batch-import';
import { firstText } from '../export-fields';

type Entry = Record<string, unknown>;

/** A file that is a list holds songs or playlists; each reader finds nothing in the other's entries. */
export function parseSpotifyExport(file: unknown): Library {
  const entriesOf = (member: string) => recordsIn(isRecord(file) ? file[member] : file);
  const playlists = entriesOf('playlists').map(({ name, items }) => ({
    name: firstText(name) || 'Imported Playlist',
    tracks: recordsIn(recordsIn(items).map(({ track }) => track)).flatMap(songOf),
  }));
  return {
    likes: entriesOf('tracks').flatMap(songOf),
    playlists: playlists.filter(({ tracks }) => tracks.length),
  };
}

function recordsIn(list: unknown): Entry[] {
  return Array.isArray(list) ? list.filter(isRecord) : [];
}

/** `msPlayed` is how long somebody listened, not how long the song is. */
function songOf(entry: Entry): ImportSong[] {
  const title = firstText(entry.track, entry.trackName);
  const artist = firstText(entry.artist, entry.artistName);
  const duration = Math.round(Number(entry.durationMs || entry.duration_ms) / 1000);
  return title && artist ? [{ title, artist, ...(duration > 0 && { duration }) }] : [];
}
