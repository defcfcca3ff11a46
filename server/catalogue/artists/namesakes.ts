import type { ArtistMatch } from '../../../shared/artists-and-albums';
import type { Asked, Reply } from '../../handler';
import { parseArtistResults } from '../ytm-artist';
import { YTM_ARTISTS_PARAMS, ytmRequest } from '../ytm-client';
import { remembered } from './album-answers';
import { artistKey } from './keys';

const MOST_NAMESAKES = 8;

/** All artists of a name; none where YouTube Music can't be asked. */
export async function handleArtistMatches({
  query,
}: Asked<'GET /api/artist-matches'>): Reply<'GET /api/artist-matches'> {
  const name = (query.name ?? '').trim();
  const key = `artist-matches:${artistKey(name)}`;
  const artists = name ? await remembered(key, () => findNamesakes(name)).catch(() => []) : [];
  return { success: true, artists };
}

async function findNamesakes(name: string): Promise<ArtistMatch[]> {
  const answer = await ytmRequest('search', { query: name, params: YTM_ARTISTS_PARAMS }, 5000);
  return parseArtistResults(answer)
    .filter((artist) => artistKey(artist.name) === artistKey(name))
    .slice(0, MOST_NAMESAKES);
}
