import { channelOwner, fold, notesWith, titleParts, UPLOAD_WORDS, withoutTopic } from '../names';
import type { Track } from '../track';
import { matchNorm } from './text-match';
import { MATCH_VERSION_WORDS } from './track-match';

const UPLOAD_NOTES = notesWith(UPLOAD_WORDS.recommendations);
const NOTE_WORD = new RegExp(
  `^(?:${UPLOAD_WORDS.recommendations}|\\d+|music|radio|single|album|edit|version|mix)$`,
);

/** Whether what follows a title's dash only tells about the recording: "Official Video", "Remastered 2003". */
export function isMereNote(text: string): boolean {
  const words = matchNorm(text.replace(/m\/v/gi, 'mv'));
  // "Drum cover" has to go before "cover" does.
  const versions = MATCH_VERSION_WORDS.toSorted((a, b) => b.phrase.length - a.phrase.length);
  const rest = versions.reduce((left, { pattern }) => left.replace(new RegExp(pattern, 'g'), ''), words);
  return words !== '' && rest.split(' ').every((word) => !word || NOTE_WORD.test(word));
}

/** The song's own name and artist: a video's title often carries the artist, and its channel may be anybody's. */
export function cleanVideoTitle(videoTitle: string, channel: string) {
  const given = withoutTopic(channel.trim()).trim();
  let artist = channelOwner(channel);
  let title = videoTitle.replace(/\s+/g, ' ').replace(UPLOAD_NOTES, '').trim();

  for (const pass of [1, 2]) {
    const parts = titleParts(title);
    if (!parts) break;
    const [left, right] = parts;
    if (namesArtist(left, artist)) {
      title = right;
    } else if (namesArtist(right, artist)) {
      title = left;
      break;
    } else if (pass === 1 && fold(left) && !isMereNote(right)) {
      [artist, title] = [left, right];
    } else break;
  }
  return { title: title || videoTitle.trim(), artist, renamed: artist !== given };
}

function namesArtist(text: string, artist: string): boolean {
  return overlaps(fold(text), fold(artist));
}

/** One name holds the other; an empty one is nobody's. */
export function overlaps(a: string, b: string): boolean {
  return a !== '' && b !== '' && (a.includes(b) || b.includes(a));
}

/** A song from YouTube under its own name; any other as it is. */
export function withOwnName<T extends Pick<Track, 'title' | 'artist'> & { platform: string }>(song: T): T {
  if (song.platform !== 'youtube') return song;
  const { title, artist } = cleanVideoTitle(song.title ?? '', song.artist ?? '');
  return { ...song, title, artist };
}
