import { type Album, type Artist, catalogue, type Song, songsLike } from '../catalogue';
import { Finder, shareAsked } from '../catalogue/search';
import { json, type Reply, type Service } from '../web';
import { deezerPicture } from './pictures';
import { videoOf } from './youtube-videos';

/** Deezer's numbers for the genres that have a chart; 0 is the whole world. */
const genres: Record<string, string> = {
  '132': 'Pop',
  '116': 'Hip-Hop/Rap',
  '152': 'Rock',
  '113': 'Dance',
  '165': 'R&B/Soul',
  '85': 'Alternative',
  '106': 'Electronic',
  '464': 'Metal',
  '466': 'Singer/Songwriter',
  '129': 'Jazz',
  '84': 'Country',
  '98': 'Classical',
  '197': 'Latin',
};

let finder: Finder<Artist> | undefined;

export const deezer: Service = {
  hosts: ['api.deezer.com'],
  answer({ path, query }) {
    const limit = Number(query.get('limit') ?? 25);
    const [, kind = '', id = '', part = ''] = path.split('/');
    if (path === '/search/artist') return list(findArtists(query.get('q') ?? '').map(artistRecord), limit);
    if (kind === 'artist') return ofArtist(Number(id), part, limit);
    if (kind === 'chart') return chart(id, part, limit);
    const album = catalogue().albums.find((album) => album.id === Number(id));
    if (kind === 'album' && album) return json(albumRecord(album));
    return json({ error: { type: 'DataException', message: 'no data', code: 800 } });
  },
};

const list = (data: unknown[], limit: number): Reply =>
  json({ data: data.slice(0, limit), total: data.length });

function findArtists(query: string): Artist[] {
  finder ??= new Finder(
    catalogue().artists,
    (artist) => artist.name,
    (artist, asked) => shareAsked(artist.name, asked),
  );
  return finder.find(query);
}

function ofArtist(id: number, part: string, limit: number): Reply {
  const artist = catalogue().artists.find((artist) => artist.id === id);
  const songs = catalogue().songs.filter((song) => artist && song.artists.includes(artist));
  const [best] = songs;
  if (!artist || !best) return list([], limit);
  if (part === 'top') return list(songs.map(songRecord), limit);
  const alike = songsLike(best, 60).filter((song) => !song.artists.includes(artist));
  if (part === 'radio') return list([...songs.slice(0, 3), ...alike].map(songRecord), limit);
  if (part === 'related')
    return list([...new Set(alike.flatMap((song) => song.artists))].map(artistRecord), limit);
  return json(artistRecord(artist));
}

function chart(genre: string, part: string, limit: number): Reply {
  const { songs, artists } = catalogue();
  if (part === 'artists') {
    return list([...artists].sort((a, b) => b.fans - a.fans).map(artistRecord), limit);
  }
  const hits = mostPlayed(songs.filter((song) => genre === '0' || song.album.genre === genres[genre]));
  const withdrawn = { id: 1, title: '', readable: false, artist: null, album: null, type: 'track' };
  return list([...hits.slice(0, 2).map(songRecord), withdrawn, ...hits.slice(2).map(songRecord)], limit);
}

/** The charts: one song for each artist. */
export function mostPlayed(songs: Song[]): Song[] {
  const byPlays = [...songs].sort((a, b) => videoOf(b).plays - videoOf(a).plays);
  const seen = new Set<Artist | undefined>();
  return byPlays.filter(({ artists: [artist] }) => !seen.has(artist) && seen.add(artist));
}

const artistRecord = (artist: Artist) => ({
  id: artist.id,
  name: artist.name,
  picture_medium: deezerPicture(artist.picture, 250),
  picture_big: deezerPicture(artist.picture, 500),
  picture_xl: deezerPicture(artist.picture, 1000),
  nb_fan: artist.fans,
  tracklist: `https://api.deezer.com/artist/${artist.id}/top?limit=50`,
  type: 'artist',
});

const songRecord = (song: Song) => ({
  id: song.id,
  title: song.title,
  title_short: song.title.replace(/ \(.*/, ''),
  duration: song.seconds,
  track_position: song.no,
  disk_number: 1,
  explicit_lyrics: song.isExplicit,
  explicit_content_lyrics: song.isExplicit ? 1 : 0,
  // Guests go unnamed.
  artist: { id: song.artists[0]?.id, name: song.artists[0]?.name },
  album: {
    id: song.album.id,
    title: song.album.title,
    cover_medium: deezerPicture(song.album.cover, 250),
    cover_big: deezerPicture(song.album.cover, 500),
  },
  type: 'track',
});

const albumRecord = (album: Album) => ({
  id: album.id,
  title: album.title,
  artist: artistRecord(album.artist),
  release_date: album.day,
  nb_tracks: album.songs.length,
  cover_medium: deezerPicture(album.cover, 250),
  cover_big: deezerPicture(album.cover, 500),
  cover_xl: deezerPicture(album.cover, 1000),
  tracks: { data: album.songs.map(songRecord) },
});
