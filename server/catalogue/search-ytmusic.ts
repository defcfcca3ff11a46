import { withoutTopic } from '../../shared/library-rules';
import { isVideoId } from '../../shared/songs/video-id';
import type { Track } from '../../shared/track';
import { origins } from '../outside/origins';
import { watchAddress } from '../stream/youtube-address';
import { executeYtDlp } from '../stream/ytdlp';
import { markCached } from './cached-songs';
import { type FlatEntry, flatThumbnail, readFlatEntries } from './flat-entry';
import { channelId, stillAddress } from './youtube-ids';
import {
  isYtmResting,
  noteYtmFailure,
  noteYtmSuccess,
  rememberArtist,
  rememberedArtist,
  searchYtmMixed,
  trackOfYtmSong,
} from './ytm-client';

/** Looking up an artist costs a process, so only the entries that are seen first get one. */
const MOST_ARTIST_LOOKUPS = 20;
const LOOKUPS_AT_ONCE = 5;

const SHORTEST_SONG = 30;
const LONGEST_SONG = 1200;
const ADVERTISING = /\b(?:advert|advertisement|sponsored|ad)\b|реклама/i;

/** The songs and videos that YouTube Music finds; through yt-dlp when it fails, or while it is left alone. */
export async function searchYoutubeMusic(query: string, limit: number): Promise<Track[]> {
  if (!isYtmResting()) {
    const songs = (await searchYtmMixed(query, limit).catch(() => [])).slice(0, limit);
    if (songs.length > 0) {
      noteYtmSuccess();
      for (const { id, artist } of songs) rememberArtist(id, artist);
      return markCached(songs.map(trackOfYtmSong));
    }
    noteYtmFailure();
  }
  return markCached(await searchPage(query, limit));
}

type SongEntry = FlatEntry & { id: string };

/** YouTube Music's own search page, as yt-dlp reads it. */
async function searchPage(query: string, limit: number): Promise<Track[]> {
  const page = `${origins.youtubeMusic}/search?q=${encodeURIComponent(query)}#songs`;
  const output = await executeYtDlp(
    ['--flat-playlist', '--playlist-end', String(limit), '-J', page],
    25_000,
    { priority: 'play', reason: 'search-ytmusic' },
  );
  const entries = readFlatEntries(output).filter(isSong).slice(0, limit);
  await lookUpArtists(entries);
  return entries.map(trackOf);
}

function isSong(entry: FlatEntry): entry is SongEntry {
  const { id, live_status, duration, title } = entry;
  return (
    isVideoId(id) &&
    live_status !== 'is_live' &&
    (!duration || (duration >= SHORTEST_SONG && duration <= LONGEST_SONG)) &&
    !ADVERTISING.test(title ?? '')
  );
}

function ownArtist(entry: FlatEntry): string {
  const { artists, artist, creator, channel, uploader } = entry;
  return withoutTopic(artists?.join(', ') || artist || creator || channel || uploader || '').trim();
}

async function lookUpArtists(entries: readonly SongEntry[]): Promise<void> {
  const waiting = entries
    .slice(0, MOST_ARTIST_LOOKUPS)
    .filter((entry) => !ownArtist(entry) && !rememberedArtist(entry.id))
    .values();
  const worker = async () => {
    for (const { id } of waiting) await lookUpArtist(id).catch(() => {});
  };
  await Promise.all(Array.from({ length: LOOKUPS_AT_ONCE }, worker));
}

async function lookUpArtist(videoId: string): Promise<void> {
  const output = await executeYtDlp(
    [
      '--skip-download',
      '--no-playlist',
      '--ignore-no-formats-error',
      // Spares the script runtime: the names stand in the page.
      '--extractor-args',
      'youtube:player_skip=js',
      '--print',
      '%(artist,artists.0,channel,uploader)s',
      watchAddress(videoId),
    ],
    10_000,
    // Never as urgent as a song that the listener starts.
    { priority: 'normal', key: `artist:${videoId}`, reason: 'search-artist' },
  );
  const name = output
    .split('\n')
    .map((line) => line.trim())
    .find((line) => line && line !== 'NA');
  if (name) rememberArtist(videoId, withoutTopic(name));
}

function trackOf(entry: SongEntry): Track {
  const { id } = entry;
  const artistId = channelId(entry.channel_id);
  return {
    id,
    ...nameSong(entry),
    ...(artistId ? { artistId } : {}),
    duration: entry.duration || 0,
    thumbnail: flatThumbnail(entry) || stillAddress(id),
    url: watchAddress(id),
    platform: 'youtube',
  };
}

/** Where nobody tells the artist, the title may: "Artist - Song". */
function nameSong(entry: SongEntry): { title: string; artist: string } {
  const title = entry.title || 'untitled';
  const known = rememberedArtist(entry.id) || ownArtist(entry);
  if (known) return { title, artist: known };
  const [artist = '', ...rest] = title.split(' - ');
  if (rest.length === 0) return { title, artist: 'Unknown Artist' };
  return { title: rest.join(' - ') || title, artist: artist || 'Unknown Artist' };
}
