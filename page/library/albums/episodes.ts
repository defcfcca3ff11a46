/** Radio plays are sold as albums of short chapters, and uploaded as one long recording. */

import type { AlbumTrack } from '../../../shared/artists-and-albums';
import type { Track } from '../../../shared/track';
import { normalizeMatchText } from './album-match';

const CHAPTER =
  /^(?:kapitel|inhaltsangabe|titelmusik|teil|chapter)(?![\p{L}\p{N}])|\((?:teil|kapitel|part|chapter)\s*\d+\)/iu;
const LEAST_CHAPTERS = 4;
const CHAPTER_SHARE = 0.6;
const SHORTEST_EPISODE_S = 600;

export function isEpisodeAlbum(songs: readonly AlbumTrack[]): boolean {
  const chapters = songs.filter(({ title }) => CHAPTER.test(title.trim()));
  return songs.length >= LEAST_CHAPTERS && chapters.length / songs.length >= CHAPTER_SHARE;
}

export function episodeQueries(artist: string, title: string): string[] {
  return [`${artist} ${title} ganzes Hörspiel`.trim(), `${artist} ${title}`.trim()];
}

/** Of the long results that name the episode or its number, the one nearest to the album's length. */
export function pickEpisode(
  albumTitle: string,
  songs: readonly AlbumTrack[],
  results: readonly Track[],
): Track | undefined {
  const name = normalizeMatchText(albumTitle.replace(/^folge\s*\d+\s*[:-]?\s*/i, '').replace(/\(.*?\)/g, ''));
  const number = /folge\s*(\d+)/i.exec(albumTitle)?.[1];
  const isEpisode = (title: string) =>
    (name && title.includes(name)) || (number && new RegExp(`folge\\s*${number}(?!\\d)`).test(title));
  const whole = songs.reduce((sum, song) => sum + song.durationMs, 0) / 1000;
  return results
    .filter(({ title, duration }) => duration >= SHORTEST_EPISODE_S && isEpisode(normalizeMatchText(title)))
    .sort((a, b) => Math.abs(a.duration - whole) - Math.abs(b.duration - whole))[0];
}
