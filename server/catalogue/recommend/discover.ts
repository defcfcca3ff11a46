import type { DiscoverArtist, DiscoverFeed, DiscoverSection } from '../../../shared/recommendations';
import type { Asked, Reply } from '../../handler';
import { origins } from '../../outside/origins';
import { at, listAt, textAt } from '../json';
import { httpsJson, itunesCountryParam } from '../requests';
import { deezerChart40, deezerSongs, deezerTrackToTrack } from './chart-songs';
import { type ListenedArtist, weighArtists } from './listened-artists';
import { Lookups, MINUTE } from './lookups';
import { shuffled } from './rules';

const ROW_LENGTH = 14;

/** Deezer's charts, each with the genres of iTunes that it stands for. */
const ITUNES_TO_DEEZER_GENRE: [genres: string[], chart: number][] = [
  [['pop'], 132],
  [['hip-hop/rap', 'rap', 'german hip hop'], 116],
  [['rock'], 152],
  [['dance', 'house'], 113],
  [['r&b/soul'], 165],
  [['alternative', 'indie pop'], 85],
  [['electronic', 'techno'], 106],
  [['metal', 'hard rock'], 464],
  [['singer/songwriter', 'folk'], 466],
  [['reggae'], 144],
  [['jazz'], 129],
  [['country'], 84],
  [['classical'], 98],
  [['soundtrack'], 173],
  [['latin'], 197],
  [['k-pop', 'j-pop'], 16],
  [['blues'], 153],
  [['soul'], 169],
  [['german pop'], 459],
];

/** What is unknown is empty. */
interface TopArtist extends ListenedArtist {
  genre: string;
  picture: string;
  deezerId: string;
}

const discoverCache = new Lookups<DiscoverFeed>(50);

/** The rows of "For you". */
export async function handleDiscover(asked: Asked<'POST /api/discover'>): Reply<'POST /api/discover'> {
  const { history, favorites } = await asked.body();
  return { success: true, ...(await buildDiscover(listAt(history), listAt(favorites))) };
}

function buildDiscover(history: unknown[], favorites: unknown[]): Promise<DiscoverFeed> {
  const artists = weighArtists(history, favorites);
  const known = artists.map(({ name }) => name.toLowerCase());
  return discoverCache.get(known.slice(0, 5).join('|'), async () => {
    const value = await (artists.length > 0 ? personalFeed(artists.slice(0, 5), known) : everybodysFeed());
    // An empty feed was made without a network: the home must fill as soon as that is back.
    return { value, keepMs: value.sections.length > 0 ? 10 * MINUTE : 0 };
  });
}

const deezer = (path: string) => httpsJson(`${origins.deezer}${path}`);
const pictureOf = (artist: unknown) => textAt(artist, 'picture_big') || textAt(artist, 'picture_medium');

function artistsRow(title: string, items: DiscoverArtist[]): DiscoverSection[] {
  return items.length > 0 ? [{ type: 'artists', title, items }] : [];
}

function songsRow(title: string, songs: unknown[], more?: { genre: string }): DiscoverSection[] {
  return songs.length > 0 ? [{ type: 'tracks', title, tracks: songs.map(deezerTrackToTrack), ...more }] : [];
}

async function everybodysFeed(): Promise<DiscoverFeed> {
  const [chart, popular] = await Promise.all([deezerChart40(), deezer('/chart/0/artists?limit=12')]);
  const artists = listAt(popular, 'data')
    .map((artist) => ({ name: textAt(artist, 'name'), picture: pictureOf(artist) }))
    .filter(({ name }) => name);
  return {
    genres: [],
    sections: [
      ...artistsRow('Popular artists', artists),
      ...songsRow('Top songs right now', chart.slice(0, 20)),
    ],
  };
}

async function personalFeed(listened: ListenedArtist[], known: string[]): Promise<DiscoverFeed> {
  const top = await Promise.all(listened.map(lookUpArtist));
  const genres = leadingGenres(top);
  const rows = await Promise.all([relatedRows(top, known), ...genres.slice(0, 2).map(genreRow)]);
  const topArtists = top.map(({ name, genre, picture }) => ({ name, genre, picture }));
  return { genres, topArtists, sections: rows.flat() };
}

async function lookUpArtist(artist: ListenedArtist): Promise<TopArtist> {
  const asked = (name: string) => new URLSearchParams({ [name]: artist.name });
  const [itunes, found] = await Promise.all([
    httpsJson(`${origins.itunes}/search?${asked('term')}&entity=musicArtist&limit=1${itunesCountryParam()}`),
    deezer(`/search/artist?${asked('q')}&limit=1`),
  ]);
  const hit = at(found, 'data', 0);
  const genre = textAt(itunes, 'results', 0, 'primaryGenreName');
  return { ...artist, genre, picture: pictureOf(hit), deezerId: textAt(hit, 'id') };
}

function leadingGenres(top: TopArtist[]): string[] {
  const totals = new Map<string, number>();
  for (const { genre, weight } of top) {
    if (genre) totals.set(genre, (totals.get(genre) ?? 0) + weight);
  }
  return [...totals].sort(([, a], [, b]) => b - a).map(([genre]) => genre);
}

/** Artists whom the listener doesn't play yet, and a few songs of theirs. */
async function relatedRows(top: TopArtist[], known: string[]): Promise<DiscoverSection[]> {
  const met = new Set(known);
  const related = (await Promise.all(top.slice(0, 3).map(relatedTo)))
    .flat()
    .filter(({ name }) => name && !met.has(name.toLowerCase()) && met.add(name.toLowerCase()))
    .slice(0, ROW_LENGTH);
  const best = related.slice(0, 8).map(({ id }) => deezer(`/artist/${encodeURIComponent(id)}/top?limit=2`));
  // Two of them may have made a song together.
  const songs = new Map(
    (await Promise.all(best)).flatMap(deezerSongs).map((song) => [textAt(song, 'id'), song]),
  );
  return [
    ...artistsRow(`Because you listen to ${top[0]?.name}`, related),
    ...songsRow('New for you', shuffled([...songs.values()]).slice(0, ROW_LENGTH)),
  ];
}

async function relatedTo({ deezerId, name }: TopArtist): Promise<Required<DiscoverArtist>[]> {
  if (!deezerId) return [];
  const answer = await deezer(`/artist/${encodeURIComponent(deezerId)}/related?limit=10`);
  return listAt(answer, 'data').map((artist) => ({
    name: textAt(artist, 'name'),
    picture: pictureOf(artist),
    id: textAt(artist, 'id'),
    because: name,
  }));
}

async function genreRow(genre: string): Promise<DiscoverSection[]> {
  const [, chart] = ITUNES_TO_DEEZER_GENRE.find(([genres]) => genres.includes(genre.toLowerCase())) ?? [];
  if (!chart) return [];
  return songsRow(`Top ${genre}`, deezerSongs(await deezer(`/chart/${chart}/tracks?limit=15`)), { genre });
}
