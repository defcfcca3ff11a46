import { log } from '../core';
import { type LibraryItem, libraryIndex, storeInLibrary } from './library-index';
import { readTags } from './tags';

/** What the listener's own songs are called: as their tags say, or else as their files were named. */

export const UNTITLED = 'Untitled';
export const UNKNOWN = 'Unknown artist';

/** "03 ", "3. " or "3 - ", but not the number of "50 Cent" or "99 Luftballons". */
const SURE_NUMBER = /^(?:0\d*|\d+\s*(?=[.-]))[.\s-]+/;
/** "11 " may be either. */
const NUMBER = /^(\d+)[.\s-]+/;

type IsNumbered = (name: string) => boolean;

/**
 * Tells which of the files imported together begin with the number of their track: those whose neighbour in the album
 * is there too, or all when every file has a number.
 */
export function trackNumbers(names: readonly string[]): IsNumbered {
  const numberOf = (name: string) => NUMBER.exec(name.trim())?.[1];
  const numbers = new Set(names.map(numberOf));
  const areAll = !numbers.has(undefined) && names.some((name) => SURE_NUMBER.test(name.trim()));
  return (name) => {
    const number = numberOf(name);
    if (!number) return false;
    const neighbours = [Number(number) - 1, Number(number) + 1].map(String);
    const isThere = (other: string) => numbers.has(other) || numbers.has(other.padStart(number.length, '0'));
    return areAll || SURE_NUMBER.test(name.trim()) || neighbours.some(isThere);
  };
}

/** "03. Artist - Title" is how most people name their files. */
export function namesFrom(
  fileName: string,
  isNumbered: IsNumbered = trackNumbers([fileName]),
): { title: string; artist: string } {
  const whole = fileName.trim();
  const name = (isNumbered(whole) ? whole.replace(NUMBER, '').trim() : whole) || whole || UNTITLED;
  const [artist = '', ...rest] = name.split(' - ');
  if (!rest.length) return { title: name, artist: UNKNOWN };
  return { title: rest.join(' - ').trim() || name, artist: artist.trim() || UNKNOWN };
}

let search: Promise<void> | undefined;

/** Names the songs whose list was lost. Never fails. */
export function findNames(): Promise<void> {
  search ??= readNames()
    .catch((error) => log('error', 'Some songs could not be named', error))
    .finally(() => {
      search = undefined;
    });
  return search;
}

async function readNames(): Promise<void> {
  const nameless = [...libraryIndex.values()].filter(({ title }) => !title);
  if (!nameless.length) return;
  const named = (await readTags(nameless, { duration: true })).map(
    ({ item, title, artist, duration }): LibraryItem => ({
      ...item,
      title: title || UNTITLED,
      artist: artist || UNKNOWN,
      duration,
    }),
  );
  // Some may have been removed meanwhile.
  const still = named.filter(({ id }) => libraryIndex.has(id));
  for (const item of still) libraryIndex.set(item.id, item);
  storeInLibrary(still);
}
