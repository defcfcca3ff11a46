import { fold } from '../../shared/names';
import { fetchItunesJson, itunesCountryParam } from '../catalogue/requests';
import { origins } from '../outside/origins';
import { fetchPicture } from './fetch-picture';
import { MIN_PICTURE_BYTES } from './picture-files';

interface StoreSong {
  trackName?: string;
  artistName?: string;
  artworkUrl100?: string;
}

/** The cover that a song has in the iTunes store; null when it has none there. Fails when the store can't be asked. */
export async function fetchOnlineCover(song: { title: string; artist: string }): Promise<Buffer | null> {
  const title = song.title.replace(/\([^)]*\)|\[[^\]]*\]/g, '').trim();
  const artist = /^(unknown artist)?$/i.test(song.artist) ? '' : song.artist;
  if (!title) return null;
  const term = encodeURIComponent(`${artist} ${title}`.trim());
  const found = (await fetchItunesJson(
    `${origins.itunes}/search?term=${term}&entity=song&limit=5${itunesCountryParam()}`,
  )) as { results?: StoreSong[] } | null;
  const match = found?.results?.find((result) => isSameSong(result, title, artist));
  if (!match?.artworkUrl100) return null;
  const bytes = await fetchPicture(match.artworkUrl100.replace('100x100', '600x600'));
  return bytes && bytes.length >= MIN_PICTURE_BYTES ? bytes : null;
}

function isSameSong(result: StoreSong, title: string, artist: string): boolean {
  if (!result.artworkUrl100 || !holds(result.trackName, title)) return false;
  return !artist || holds(result.artistName, artist) || holds(artist, result.artistName);
}

/** Compares letters and digits alone. A text without any is no match: it would be found in everything. */
function holds(text = '', part = ''): boolean {
  const wanted = fold(part);
  return wanted !== '' && fold(text).includes(wanted);
}
