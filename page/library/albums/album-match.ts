/** Which of a search's results is an album's song. */

import { wholeWords, withoutAccents } from '../../../shared/names';
import { isNumberedOtherwise } from '../../../shared/songs/title-match';
import { pickBestMatch } from '../../../shared/songs/track-match';
import type { Track } from '../../../shared/track';

const SAME_LENGTH_S = 6;
const GUEST = wholeWords('feat|ft');

/** Marks that are no accents count with the letters: Hindi writes most vowels so. */
export function normalizeMatchText(text: string): string {
  return withoutAccents(text)
    .toLowerCase()
    .replace(/[^\p{L}\p{N}\p{Mn}\p{Mc}\s]|\p{VS}/gu, '')
    .replace(/\s+/g, ' ')
    .trim();
}

/** The title alone never decides: a one-hour mix or a cover shares it. */
export function pickAlbumUpload(song: Track, results: readonly Track[]): Track | undefined {
  const title = normalizeMatchText(song.title.replace(/\(.*?\)|\[.*?\]/g, '').split(GUEST)[0] ?? '');
  const fits = (result: Track) =>
    result.duration > 0 &&
    Math.abs(result.duration - song.duration) <= SAME_LENGTH_S &&
    !isNumberedOtherwise(song.title, result.title) &&
    normalizeMatchText(result.title).includes(title);
  return pickBestMatch(song, results) ?? (title && song.duration ? results.find(fits) : undefined);
}
