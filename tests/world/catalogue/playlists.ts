import { codeFor } from './codes';
import { catalogue } from './index';
import type { Song } from './types';

/** A list that somebody made public, on every service at once. */
export interface Playlist {
  title: string;
  songs: Song[];
  /** Its id or number on the services; a song in the link stands for the list's cover. */
  youtube: string;
  spotify: string;
  apple: string;
  yandex: number;
  soundcloud: number;
}

let made: Playlist[] | undefined;

/** A short list, one of a hundred songs, and one so long that every service cuts it into pages. */
export function playlists(): Playlist[] {
  made ??= [
    { title: 'Night trains', step: 31, length: 12 },
    { title: 'Kitchen, Sunday', step: 7, length: 42 },
    { title: 'Loud', step: 3, length: 100 },
    { title: 'Everything since March', step: 1, length: 260 },
  ].map(({ title, step, length }, index) => ({
    title,
    songs: catalogue()
      .songs.filter((_, at) => at % step === 0)
      .slice(0, length),
    youtube: `PL${codeFor(`playlist ${title}`, 26)}${codeFor(title, 6)}`,
    spotify: codeFor(`playlist ${title}`, 27).replace(/[-_]/g, '').padEnd(22, '0').slice(0, 22),
    apple: `pl.u-${codeFor(`playlist ${title}`, 15)}`,
    yandex: 1001 + index,
    soundcloud: 700_000_001 + index,
  }));
  return made;
}
