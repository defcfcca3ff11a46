import { isExplicitText } from '../../shared/library-rules';
import { withoutTopic } from '../../shared/names';
import { isVideoId } from '../../shared/songs/video-id';
import { at, listAt } from './json';
import { stillAddress } from './youtube-ids';
import {
  artistRuns,
  bulletParts,
  COVER_SIZE,
  columnText,
  explicitBadge,
  lastPicture,
  linkedCredit,
  parseYtmDuration,
  runsText,
  withPictureSize,
} from './ytm-answer';

/** One song of a YouTube Music search. */
export interface YtmSong {
  id: string;
  title: string;
  artist: string;
  artistId?: string;
  leadArtist?: string;
  /** May be empty; a video's row tells its view count here. */
  album: string;
  /** Seconds, 0 where the row shows none. */
  duration: number;
  thumbnail: string;
  isExplicit?: true;
}

const SHORTEST_SONG = 30;

function sectionsOf(answer: unknown): unknown[] {
  const tab = at(answer, 'contents', 'tabbedSearchResultsRenderer', 'tabs', 0, 'tabRenderer');
  return listAt(tab, 'content', 'sectionListRenderer', 'contents');
}

/** "No results found", as opposed to an answer in which we find none. */
export function tellsOfNone(answer: unknown): boolean {
  const entries = sectionsOf(answer).flatMap((section) => listAt(section, 'itemSectionRenderer', 'contents'));
  return entries.some((entry) => at(entry, 'messageRenderer'));
}

/** The songs of a search answer, in its order. */
export function parseYtmSongs(answer: unknown): YtmSong[] {
  return sectionsOf(answer)
    .flatMap((section) => listAt(section, 'musicShelfRenderer', 'contents'))
    .flatMap((item) => readSong(at(item, 'musicResponsiveListItemRenderer')) ?? []);
}

function videoIdOf(row: unknown): unknown {
  const button = at(
    row,
    'overlay',
    'musicItemThumbnailOverlayRenderer',
    'content',
    'musicPlayButtonRenderer',
    'playNavigationEndpoint',
  );
  return at(row, 'playlistItemData', 'videoId') || at(button, 'watchEndpoint', 'videoId');
}

function readSong(row: unknown): YtmSong | undefined {
  const id = videoIdOf(row);
  const title = runsText(columnText(row, 0));
  if (!isVideoId(id) || !title) return undefined;

  const runs = listAt(columnText(row, 1), 'runs');
  const parts = bulletParts(runs).filter((part) => !/^(?:song|video)$/i.test(part));
  const duration = parseYtmDuration(parts.at(-1));
  if (duration > 0) parts.pop();
  if (duration > 0 && duration < SHORTEST_SONG) return undefined;

  const [artist = '', album = ''] = parts;
  const isExplicit = explicitBadge(row) || isExplicitText(title);
  return {
    id,
    title,
    artist: withoutTopic(artist) || 'Unknown Artist',
    ...linkedCredit(artist, artistRuns(runs)[0]),
    album,
    duration,
    thumbnail: withPictureSize(lastPicture(at(row, 'thumbnail')) || stillAddress(id), COVER_SIZE),
    ...(isExplicit ? { isExplicit: true } : {}),
  };
}
