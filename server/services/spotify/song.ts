import type { ImportSong } from '../../../shared/imports';
import { numberAt, secondsOf, textAt } from '../../catalogue/json';

/** A song of the Web API, or none: removed songs come as null or without a name. */
export function webApiSong(song: unknown, artist: string): ImportSong[] {
  const title = textAt(song, 'name').trim();
  const length = numberAt(song, 'duration_ms');
  return title ? [{ title, artist, ...(length > 0 && { duration: secondsOf(length) }) }] : [];
}
