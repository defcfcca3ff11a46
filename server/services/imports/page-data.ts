/** What the readers of web pages share. Their data has no fixed layout, so songs are looked for anywhere in it. */

import type { ImportSong } from '../../../shared/imports';
import { isRecord } from '../../../shared/outside-values';
import type { Fields } from '../../answers';
import { secondsOf } from '../../catalogue/json';

/** The songs of a document, in its order and the first of each key. Nothing inside a song is looked at. */
export function walkForSongs(
  document: unknown,
  songOf: (node: Fields) => ImportSong | undefined,
  keyOf: (names: string) => string = (names) => names,
): ImportSong[] {
  const songs = new Map<string, ImportSong>();
  const visit = (node: unknown): void => {
    if (typeof node !== 'object' || node === null) return;
    const song = isRecord(node) ? songOf(node) : undefined;
    if (song) {
      const key = keyOf(`${song.title}\n${song.artist}`);
      if (!songs.has(key)) songs.set(key, song);
    } else for (const member of Object.values(node)) visit(member);
  };
  visit(document);
  return [...songs.values()];
}

/** Pages give lengths in milliseconds or in seconds, and don't say which. */
export const guessSeconds = (length: number): number =>
  length > 1000 ? secondsOf(length) : Math.round(length);
