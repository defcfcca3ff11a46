import type { FileChoice } from '../../shared/api';
import type { Track } from '../../shared/track';
import { api } from '../shell/api';

/** The server reads no more in one request. */
const MOST_SONGS = 500;

/** Whether each song is a file of that format or, where none is given, on this computer at all. */
export async function areSaved(songs: readonly Track[], format?: FileChoice['format']): Promise<boolean[]> {
  const saved: boolean[] = [];
  for (let at = 0; at < songs.length; at += MOST_SONGS) {
    const tracks = songs
      .slice(at, at + MOST_SONGS)
      .map(({ id, url, title, artist, duration }) => ({ id, url, title, artist, duration }));
    const body = { tracks, format, filesOnly: format !== undefined };
    const answer = await api('POST /api/downloaded-status', { body });
    if (!answer.success) throw new Error('downloaded-status failed');
    saved.push(...answer.downloaded);
  }
  return saved;
}
