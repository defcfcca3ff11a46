import { numberFor } from './codes';
import type { Song } from './types';

export interface SungLine {
  /** Seconds from the start of the song. */
  start: number;
  end: number;
  text: string;
}

const lowWater = `The ferry lights go out at ten
and the tide forgets our names
You said the sea would ask again
I said it always asks the same
So leave the kettle, leave the door
leave the radio between two stations
I’ll be the quiet on the floor
you’ll be the long way round
Low water, low water
show me what you carried
Low water, low water
everything we buried
comes up shining, comes up slow
There’s rust on every bell we rang
and rope on every promise
The gulls still know the song we sang
but nobody is on it`;

/** Lines that every other song is put together from. */
const stock = `I kept the ticket, lost the coat
You drew a door on every wall
The weather learned to read your notes
and rained on all the capitals
We were the last ones on the floor
the band was packing up the moon
I’ve heard this quiet once before
it always ends a bar too soon
Say it slower, say it twice
say it like you mean the rain
Half of heaven, half the price
all the way from here to Spain
Count the windows, leave a light
somebody is coming home
Every map I had was right
every street had moved alone
Hold the line and hold your breath
hold the evening by its sleeve
Nothing here is worth the rest
of the hours before you leave
Turn it over, play it through
there’s another side to this
Everything I took from you
fits inside a postcard’s kiss`;

/** A song's lyrics, line by line. Pieces without words have none, and every seventh song is one. */
export function lyricsOf(song: Song): SungLine[] {
  if (['Classical', 'Jazz'].includes(song.album.genre) || song.id % 7 === 0) return [];
  const lines = (song.title === 'Low Water' ? lowWater : stock).split('\n');
  const first = song.title === 'Low Water' ? 0 : 2 * (numberFor(song.title) % (lines.length / 2));
  const intro = 9;
  const step = (song.seconds - intro - 12) / lines.length;
  return lines.map((_, index) => ({
    start: intro + step * index,
    end: intro + step * (index + 1) - 0.4,
    text: lines[(first + index) % lines.length] ?? '',
  }));
}

/** The first word of a line is held for half of it, so that a test can tell these times from an even spread. */
export function sungWords({ start, end, text }: SungLine): SungLine[] {
  const words = text.split(' ');
  const half = (end - start) / 2;
  const endOf = (index: number) => (index < 0 ? start : start + half + (half * index) / (words.length - 1));
  return words.map((text, index) => ({ text, start: endOf(index - 1), end: endOf(index) }));
}

export const plainLyrics = (song: Song): string =>
  lyricsOf(song)
    .map(({ text }) => text)
    .join('\n');

/** As people write them: a line that comes again stands once, with all its stamps. */
export function syncedLyrics(song: Song): string {
  const stamps = new Map<string, string>();
  for (const { start, text } of lyricsOf(song)) stamps.set(text, (stamps.get(text) ?? '') + stamp(start));
  const lines = [...stamps].map(([text, own]) => `${own} ${text}`);
  return lines.length < lyricsOf(song).length ? [...HEADER, ...lines].join('\n') : lines.join('\n');
}

const HEADER = ['[by:somebody]', '[offset:0]'];

function stamp(start: number): string {
  const hundredths = Math.round(start * 100);
  const minutes = String(Math.floor(hundredths / 6000)).padStart(2, '0');
  return `[${minutes}:${((hundredths % 6000) / 100).toFixed(2).padStart(5, '0')}]`;
}
