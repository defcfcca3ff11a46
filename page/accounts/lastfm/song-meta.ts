/** A song's names as Last.fm files them: without what a video's title and channel add. */

import { type ScrobbleMeta, scrobbleDuration } from '../../../shared/lastfm';
import { withoutTopic } from '../../../shared/names';
import { isMereNote } from '../../../shared/songs/video-title';
import { lastfmText } from '../../../shared/tidy-text';
import type { Track } from '../../../shared/track';

type Song = Partial<Track> & { album?: unknown };

const TAGS = [
  'official (?:music )?(?:video|audio|lyric video|visuali[sz]er)',
  'lyrics?(?: video)?',
  'audio|hd|hq|4k|remastered|explicit|clean|visuali[sz]er|mv|clip officiel',
  'slowed(?: \\+ reverb)?|sped up|nightcore',
];
const BRACKETED_TAG = new RegExp(` [([] (?:${TAGS.join('|')}) [)\\]]`.replaceAll(' ', '\\s*'), 'gi');
const CHANNEL = /(?:vevo|official|records|music|tv|channel)$/i;
const NOBODY = /^(?:unknown artist)?$/i;

/** A new value is a new listen. */
export function trackKey(song: Song | null): string {
  return song ? [song.platform, song.id, song.title, song.artist].join('|') : '';
}

/** Nothing where the song has no name that Last.fm could know. */
export function cleanMeta(song: Song | null): ScrobbleMeta | undefined {
  if (!song) return undefined;
  const uploader = lastfmText(song.artist);
  let track = lastfmText(song.title).replace(BRACKETED_TAG, '').trim();
  let artist = withoutTopic(uploader)
    .replace(/\s?vevo$/i, '')
    .trim();

  const [, left, right] = /^(.+?) - (.+)$/.exec(track) ?? [];
  if (left && right) {
    if (left.toLowerCase() === artist.toLowerCase()) track = right;
    // Roxy Music is no channel, and "Avalon - Remastered 2003" names no artist.
    else if ((NOBODY.test(artist) || CHANNEL.test(uploader)) && !isMereNote(right))
      [artist, track] = [left, right];
  }
  artist = firstArtist(artist);
  if (!track || NOBODY.test(artist)) return undefined;

  const album = lastfmText(song.album);
  const duration = scrobbleDuration(song.duration);
  return { artist, track, ...(album && { album }), ...(duration && { duration }) };
}

/** Two names joined by "&" stay, being often one act. */
function firstArtist(credit: string): string {
  return credit
    .replace(/\s*[([](?:feat\.?|ft\.?|featuring) [^)\]]*[)\]]/gi, '')
    .replace(/\s(?:feat\.?|ft\.?|featuring)\s.*/i, '')
    .replace(/,.*/, '')
    .trim();
}
