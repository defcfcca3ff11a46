/** Titles and artists for the songs of a short link, which names its videos by id alone. */

import { isRecord, pool } from '../../shell/base';
import type { SharedTrack } from './share-payload';
import { cut, MAX_ARTIST, MAX_TITLE } from './share-rows';

interface LookupOptions {
  fetch?: typeof fetch;
  /** Hears of each song when its lookup has ended, well or not. */
  onUpdate?: (track: SharedTrack) => void;
}

/** Open to any page, without a key. */
const OEMBED = 'https://www.youtube.com/oembed';
const AT_A_TIME = 8;
const LOOKUP_MS = 8000;

const BRACKETS = /\s*(?:\([^)]*\)|\[[^\]]*\])/g;
const UPLOAD_WORD =
  /(?<![\p{L}\p{N}_])(?:official|lyrics?|audio|video|visuali[sz]er|hd|4k|remaster(?:ed)?|m\/?v)(?![\p{L}\p{N}_])/iu;
const TOPIC = / - topic$/i;
const ARTIST_AND_SONG = /^(.+?) [-–—] (.+)$/;

/** A song whose lookup fails keeps the name that it has. */
export async function fillInfo(tracks: SharedTrack[], options: LookupOptions = {}): Promise<SharedTrack[]> {
  const waiting = tracks.filter(({ needsInfo }) => needsInfo);
  await pool(waiting, AT_A_TIME, async (track) => {
    try {
      Object.assign(track, await lookUp(track.url, options.fetch ?? fetch));
    } catch (error) {
      console.warn(`No title for the shared video ${track.id}:`, error);
    }
    delete track.needsInfo;
    options.onUpdate?.(track);
  });
  return tracks;
}

async function lookUp(watchPage: string, request: typeof fetch): Promise<ReturnType<typeof tidy>> {
  const address = `${OEMBED}?format=json&url=${encodeURIComponent(watchPage)}`;
  const response = await request(address, { signal: AbortSignal.timeout(LOOKUP_MS) });
  const answer: unknown = response.ok && (await response.json());
  if (!isRecord(answer) || !answer.title) throw new Error(`status ${response.status}`);
  return tidy(String(answer.title), String(answer.author_name ?? ''));
}

/** The song and its artist, from what an uploader called the video and the channel. */
export function tidy(videoTitle: string, channelName: string): { title: string; artist: string } {
  const cleaned = videoTitle
    .replace(BRACKETS, (note) => (UPLOAD_WORD.test(note) ? '' : note))
    .replace(/\s{2,}/g, ' ')
    .trim();
  const [artist, title] = creditOf(cleaned, channelName.trim());
  return { title: cut(title || videoTitle, MAX_TITLE), artist: cut(artist, MAX_ARTIST) };
}

function creditOf(title: string, channel: string): [artist: string, title: string] {
  if (TOPIC.test(channel)) return [channel.replace(TOPIC, ''), title];
  const [, artist, song] = ARTIST_AND_SONG.exec(title) ?? [];
  if (artist && song) return [artist, song];
  return [channel.replace(/\s*VEVO$/, '').replace(/\s*official$/i, ''), title];
}
