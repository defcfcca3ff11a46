import type { Album } from '../../../shared/artists-and-albums';
import type { Asked, Reply } from '../../handler';
import { itunesCountryCode } from '../requests';
import { albumsAnswer, remembered } from './album-answers';
import { albumOf, askItunes, distinctAlbums, isEp, isKind, isSingle, linkedAlbum } from './itunes';
import { plainKey } from './keys';

const MOST_ALBUMS = 12;
const LEAST_SONGS = 4;

export function handleAlbumSearch({
  query,
}: Asked<'GET /api/albums/search'>): Reply<'GET /api/albums/search'> {
  const text = (query.q ?? '').trim();
  return albumsAnswer(text ? remembered(`search:${text.toLowerCase()}`, () => searchAlbums(text)) : []);
}

/** Songs are searched too, since each names its album. Fails only where every search does. */
async function searchAlbums(text: string): Promise<Album[]> {
  const linked = await findLinkedAlbum(text);
  if (linked) return [linked];

  const cleaned = text
    .replace(/\s-(?=\s)|(?<![\p{L}\p{N}])by(?![\p{L}\p{N}])/giu, ' ')
    .replace(/\s+/g, ' ')
    .trim();
  const terms = cleaned && cleaned.toLowerCase() !== text.toLowerCase() ? [text, cleaned] : [text];
  const searches = terms.flatMap((term) => [
    askItunes('search', { term, entity: 'album', media: 'music', limit: '25' }),
    askItunes('search', { term, media: 'music', limit: '25' }),
  ]);
  await Promise.any(searches);
  const results = await Promise.all(searches.map((search) => search.catch(() => [])));
  return rankAlbums(results.flat().map(albumOf), cleaned);
}

async function findLinkedAlbum(text: string): Promise<Album | undefined> {
  const { id = '', stores = [] } = linkedAlbum(text) ?? {};
  let failure: unknown;
  for (const store of stores) {
    try {
      const found = (await askItunes('lookup', { id, entity: 'album' }, store)).find(isKind('collection'));
      const isElsewhere = store !== itunesCountryCode();
      if (found) return { ...albumOf(found), ...(isElsewhere && { source: `itunes-${store}` as const }) };
    } catch (error) {
      failure = error;
    }
  }
  if (failure) throw failure;
  return undefined;
}

/** Real albums, each once, those first that the text names best. */
export function rankAlbums(found: readonly Album[], text: string): Album[] {
  const real = found.filter(
    (album) => album.id && !isSingle(album) && (album.trackCount >= LEAST_SONGS || isEp(album)),
  );
  // A song with a guest names its album under both of their names.
  const once = distinctAlbums(real, ({ id }) => id);
  return distinctAlbums(once, ({ title, artist }) => `${plainKey(title)}:${plainKey(artist)}`)
    .map((album) => ({ album, score: scoreOf(album, text.toLowerCase()) }))
    .sort((a, b) => b.score - a.score)
    .slice(0, MOST_ALBUMS)
    .map(({ album }) => album);
}

function scoreOf(album: Album, asked: string): number {
  const [title, artist] = [album.title.toLowerCase(), album.artist.toLowerCase()];
  const both = `${title} ${artist}`;
  const byWords = asked
    .split(/[^\p{L}\p{N}]+/u)
    .filter((word) => word.length >= 2)
    .reduce((sum, word) => sum + (title.includes(word) ? 15 : artist.includes(word) ? 10 : 0), 0);
  if (title === asked || both === asked) return byWords + 50;
  return byWords + (both.includes(asked) || asked.includes(title) ? 25 : 0);
}
