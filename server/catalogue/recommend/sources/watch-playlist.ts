import { withoutTopic } from '../../../../shared/names';
import { isVideoId } from '../../../../shared/songs/video-id';
import { cleanVideoTitle, withoutNotes } from '../../../../shared/songs/video-title';
import type { Track } from '../../../../shared/track';
import { watchAddress } from '../../../stream/youtube-address';
import { at, listAt, textAt } from '../../json';
import { stillAddress } from '../../youtube-ids';
import { artistRuns, linkedCredit, parseYtmDuration, runsText } from '../../ytm-answer';

const NOT_MUSIC =
  /(?<![\p{L}\p{N}_])(?:documentary|interview|trailer|reaction|behind the scenes|making of|podcast|full album|live stream)(?![\p{L}\p{N}_])/iu;

const TABS = [
  'contents',
  'singleColumnMusicWatchNextResultsRenderer',
  'tabbedRenderer',
  'watchNextTabbedResultsRenderer',
  'tabs',
];
const QUEUE = [
  'tabRenderer',
  'content',
  'musicQueueRenderer',
  'content',
  'playlistPanelRenderer',
  'contents',
];
const ROW = 'playlistPanelVideoRenderer';
const VIDEO_TYPE = [
  'navigationEndpoint',
  'watchEndpoint',
  'watchEndpointMusicSupportedConfigs',
  'watchEndpointMusicConfig',
  'musicVideoType',
];

/** The songs that YouTube Music would play after a video. */
export function parseWatchPlaylist(answer: unknown, seedId: string): Track[] {
  const songs = new Map<string, Track>();
  for (const item of listAt(answer, ...TABS, 0, ...QUEUE)) {
    const song = songOfRow(
      at(item, ROW) ?? at(item, 'playlistPanelVideoWrapperRenderer', 'primaryRenderer', ROW),
    );
    if (song && song.id !== seedId && !songs.has(song.id)) songs.set(song.id, song);
  }
  return [...songs.values()];
}

function songOfRow(row: unknown): Track | null {
  const id = at(row, 'videoId');
  const videoTitle = runsText(at(row, 'title'));
  const byline = listAt(row, 'longBylineText', 'runs');
  const bullet = byline.findIndex((run) => textAt(run, 'text') === ' • ');
  const runs = bullet < 0 ? byline : byline.slice(0, bullet);
  const channel = withoutTopic(runsText({ runs }) || runsText(at(row, 'shortBylineText')));
  const duration = parseYtmDuration(runsText(at(row, 'lengthText')));
  if (!isVideoId(id) || !videoTitle || !channel || NOT_MUSIC.test(videoTitle)) return null;
  if (duration && (duration < 30 || duration > 600)) return null;

  // Only a video's title tells its artist: a song of the catalogue may be called "This - That".
  const isRelease = textAt(row, ...VIDEO_TYPE) === 'MUSIC_VIDEO_TYPE_ATV';
  const { title, artist, renamed } = isRelease
    ? { title: withoutNotes(videoTitle) || videoTitle, artist: channel, renamed: false }
    : cleanVideoTitle(videoTitle, channel);
  return {
    id,
    title,
    artist,
    ...(renamed ? {} : linkedCredit(artist, artistRuns(runs)[0])),
    duration,
    thumbnail: textAt(listAt(row, 'thumbnail', 'thumbnails').at(-1), 'url') || stillAddress(id),
    url: watchAddress(id),
    platform: 'youtube',
  };
}
