import type { ArtistMatch } from '../../shared/artists-and-albums';
import { fold, leadArtist, nameKey, withoutTopic } from '../../shared/names';
import { isVideoId } from '../../shared/songs/video-id';
import type { Track } from '../../shared/track';
import { watchAddress } from '../stream/youtube-address';
import { at, findAll, listAt, textAt } from './json';
import { channelId, stillAddress } from './youtube-ids';
import {
  artistRuns,
  bulletParts,
  COVER_SIZE,
  type CreditedArtist,
  columnText,
  explicitBadge,
  lastPicture,
  linkedCredit,
  parseYtmDuration,
  runsText,
  withPictureSize,
} from './ytm-answer';

/** What a channel's page tells of an artist. */
export interface ChannelPage {
  id: string;
  /** Every channel id of this artist: the YouTube Music page, the YouTube channel. */
  ids: string[];
  name: string;
  bio: string;
  avatar: string;
  banner: string;
  fans: number;
  fansText: string;
  isVerified: boolean;
  songs: Track[];
  videos: Track[];
  /** Titles of albums and singles. */
  releases: string[];
  /** The browse id of the full songs playlist, or empty. */
  playlist: string;
}

const VERIFIED_FROM = 30_000;
const KIND_WORDS = new Set(['song', 'video', 'artist', 'single', 'album', 'ep']);

/** A line's parts without the word that only tells the row's kind. */
function segments(runs: readonly unknown[]): string[] {
  return bulletParts(runs).filter((part) => !KIND_WORDS.has(part.toLowerCase()));
}

/** Reads "2.4M subscribers" as 2400000; 0 without a number. */
function shortCount(text: string): number {
  const [, number = '0', unit = ''] =
    /(\d[\d.]*)(?:\s*([KMB])(?![a-z]))?/i.exec(text.replaceAll(',', '')) ?? [];
  const factor = { k: 1e3, m: 1e6, b: 1e9 }[unit.toLowerCase()] ?? 1;
  return Math.round(Number.parseFloat(number) * factor);
}

interface SongRow {
  id: string;
  title: string;
  runs: readonly unknown[];
  thumbnail?: string;
  duration?: number;
  isExplicit: boolean;
}

function songOf({ id, title, runs, thumbnail, duration = 0, isExplicit }: SongRow): Track {
  const [credited] = artistRuns(runs);
  const artist = segments(runs)[0] || credited?.name || 'Unknown Artist';
  return {
    id,
    title: title || 'untitled',
    artist,
    ...linkedCredit(artist, credited),
    duration,
    thumbnail: thumbnail ? withPictureSize(thumbnail, COVER_SIZE) : stillAddress(id),
    url: watchAddress(id),
    platform: 'youtube',
    ...(isExplicit ? { isExplicit: true } : {}),
  };
}

/** The song rows of an artist's page or a playlist. */
export function parseSongRows(answer: unknown): Track[] {
  const songs: Track[] = [];
  for (const row of findAll(at(answer, 'contents'), 'musicResponsiveListItemRenderer')) {
    const id = at(row, 'playlistItemData', 'videoId');
    if (!isVideoId(id)) continue;
    const length = at(row, 'fixedColumns', 0, 'musicResponsiveListItemFixedColumnRenderer', 'text');
    songs.push(
      songOf({
        id,
        title: runsText(columnText(row, 0)),
        runs: listAt(columnText(row, 1), 'runs'),
        thumbnail: lastPicture(at(row, 'thumbnail')),
        duration: parseYtmDuration(runsText(length)),
        isExplicit: explicitBadge(row),
      }),
    );
  }
  return songs;
}

const watchedVideo = (card: unknown) => at(card, 'navigationEndpoint', 'watchEndpoint', 'videoId');

function videosOf(cards: readonly unknown[]): Track[] {
  const videos: Track[] = [];
  for (const card of cards) {
    const id = watchedVideo(card);
    if (!isVideoId(id)) continue;
    const title = runsText(at(card, 'title'));
    videos.push(
      songOf({ id, title, runs: listAt(card, 'subtitle', 'runs'), isExplicit: explicitBadge(card) }),
    );
  }
  return videos;
}

function releasesOf(cards: readonly unknown[]): string[] {
  return cards
    .filter((card) => textAt(card, 'navigationEndpoint', 'browseEndpoint', 'browseId').startsWith('MPRE'))
    .map((card) => runsText(at(card, 'title')))
    .filter(Boolean);
}

/** The playlist that a link leads to, or empty when it leads elsewhere. */
function linkedPlaylist(link: unknown): string {
  const id = textAt(link, 'browseEndpoint', 'browseId');
  return id.startsWith('VL') ? id : '';
}

const titleLink = (title: unknown) => at(title, 'runs', 0, 'navigationEndpoint');

function songsPlaylist(contents: unknown, hasSongs: boolean): string {
  const [shelf] = findAll(contents, 'musicShelfRenderer');
  const own = linkedPlaylist(titleLink(at(shelf, 'title'))) || linkedPlaylist(at(shelf, 'bottomEndpoint'));
  if (own || hasSongs) return own;
  const videoShelf = findAll(contents, 'musicCarouselShelfRenderer').find((carousel) =>
    findAll(carousel, 'musicTwoRowItemRenderer').some((card) => isVideoId(watchedVideo(card))),
  );
  const header = at(videoShelf, 'header', 'musicCarouselShelfBasicHeaderRenderer');
  return linkedPlaylist(titleLink(at(header, 'title')));
}

/** A channel's page, or nothing when the answer shows none. */
export function parseArtistPage(answer: unknown, id: string): ChannelPage | undefined {
  const immersive = at(answer, 'header', 'musicImmersiveHeaderRenderer');
  const header =
    immersive ??
    at(answer, 'header', 'musicVisualHeaderRenderer') ??
    at(answer, 'header', 'musicHeaderRenderer');
  const name = withoutTopic(runsText(at(header, 'title')));
  if (!name) return undefined;

  const contents = at(answer, 'contents');
  const cards = findAll(contents, 'musicTwoRowItemRenderer');
  const songs = parseSongRows(answer);
  const videos = videosOf(cards);

  const subscription = at(header, 'subscriptionButton', 'subscribeButtonRenderer');
  const count = runsText(at(subscription, 'subscriberCountText'));
  const longCount = at(subscription, 'longSubscriberCountText');
  const fans = shortCount(count);

  const microformat = at(answer, 'microformat', 'microformatDataRenderer');
  const wide = lastPicture(at(header, 'thumbnail'));
  const [description] = findAll(contents, 'musicDescriptionShelfRenderer');
  const about = runsText(at(header, 'description')) || runsText(at(description, 'description'));

  // The page's own rows tell which other channels are this artist.
  const isOwn = (song: Track) => nameKey(song.artist) === nameKey(name);
  const ids = [
    id,
    at(subscription, 'channelId'),
    ...[...songs, ...videos].filter(isOwn).map((song) => song.artistId),
  ].flatMap((value) => channelId(value) ?? []);

  return {
    id,
    ids: [...new Set(ids)],
    name,
    bio: (about.split(/\n\s*\n/)[0] ?? '').trim(),
    avatar:
      lastPicture(at(header, 'foregroundThumbnail')) ||
      textAt(microformat, 'thumbnail', 'thumbnails', 0, 'url') ||
      withPictureSize(wide, 'w544-h544-p-l90-rj'),
    banner: withPictureSize(wide, 'w1920-h800-p-l90-rj'),
    fans,
    fansText: runsText(longCount) || textAt(longCount, 'simpleText') || (count && `${count} subscribers`),
    isVerified: immersive !== undefined && fans > VERIFIED_FROM,
    songs,
    videos,
    releases: releasesOf(cards),
    playlist: songsPlaylist(contents, songs.length > 0),
  };
}

/** The artists that an Artists search found. */
export function parseArtistResults(answer: unknown): ArtistMatch[] {
  const artists: ArtistMatch[] = [];
  for (const row of findAll(at(answer, 'contents'), 'musicResponsiveListItemRenderer')) {
    const id = channelId(at(row, 'navigationEndpoint', 'browseEndpoint', 'browseId'));
    const name = runsText(columnText(row, 0));
    if (!id || !name) continue;
    artists.push({
      id,
      name,
      subtitle: segments(listAt(columnText(row, 1), 'runs')).join(' • '),
      thumbnail: lastPicture(at(row, 'thumbnail')).replace(/=w\d+-h\d+/, '=w240-h240'),
    });
  }
  return artists;
}

/** Who a video is by, out of the answer that tells what plays after it. */
export function parseWatchArtists(answer: unknown, videoId: string): CreditedArtist[] {
  const video = findAll(answer, 'playlistPanelVideoRenderer').find(
    (panel) => textAt(panel, 'videoId') === videoId,
  );
  return artistRuns(at(video, 'longBylineText', 'runs'));
}

/** The credited artist that a name means: the whole name, else its lead artist. */
export function pickArtist(credited: readonly CreditedArtist[], name: string): CreditedArtist | undefined {
  for (const key of [nameKey(name), nameKey(leadArtist(name))]) {
    const found = key && credited.find((artist) => nameKey(artist.name) === key);
    if (found) return found;
  }
  return undefined;
}

/** Tells releases across catalogues: "Song", "Song (Live)" and "Song - Single" have one key. */
function titleKey(title: string): string {
  const bare = title.replace(/\s*[([].*?[)\]]/g, '').replace(/\s-\s+(?:single|ep)\s*$/i, '');
  // "÷" and "=" are two albums.
  return fold(bare) || bare.trim().toLowerCase();
}

/** How many of the second list's titles occur in the first. */
export function sharedTitles(a: readonly string[], b: readonly string[]): number {
  const known = new Set(a.map(titleKey).filter(Boolean));
  return new Set(b.map(titleKey).filter((key) => known.has(key))).size;
}
