import path from 'node:path';
import { parseDurationSeconds } from '../../shared/songs/track-rules';
import { core, log } from '../core';
import { Program } from '../stream/program';
import { resolveBinary } from '../stream/program-lookup';
import { type LibraryItem, libraryIndex, storeInLibrary } from './library-index';

/** What the listener's own songs are called: as their files were named, or else as their tags say. */

export const UNTITLED = 'Untitled';
export const UNKNOWN = 'Unknown artist';

/** "03 ", "3. " or "3 - ", but not the number of "50 Cent" or "99 Luftballons". */
const TRACK_NUMBER = /^(?:0\d*|\d+\s*(?=[.-]))[.\s-]+/;

/** "03. Artist - Title" is how most people name their files. */
export function namesFrom(fileName: string): { title: string; artist: string } {
  const whole = fileName.trim();
  const name = whole.replace(TRACK_NUMBER, '').trim() || whole || UNTITLED;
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
  const ffmpeg = nameless.length ? await resolveBinary('ffmpeg') : null;
  // A later run may have it.
  if (!ffmpeg) return;
  const named: LibraryItem[] = [];
  const worker = async () => {
    for (let item = nameless.pop(); item; item = nameless.pop()) {
      named.push({ ...item, ...(await readTags(ffmpeg, path.join(core.libraryDir, item.file))) });
    }
  };
  await Promise.all([worker(), worker(), worker(), worker()]);
  // Some may have been removed meanwhile.
  const still = named.filter(({ id }) => libraryIndex.has(id));
  for (const item of still) libraryIndex.set(item.id, item);
  storeInLibrary(still);
}

/** ffmpeg reports what it finds in a file, and ends because it isn't told what to do with it. */
async function readTags(
  ffmpeg: string,
  file: string,
): Promise<Pick<LibraryItem, 'title' | 'artist' | 'duration'>> {
  const program = new Program(ffmpeg, ['-hide_banner', '-nostdin', '-i', file]);
  const limit = setTimeout(() => program.stop(), 10_000);
  await program.ended.finally(() => clearTimeout(limit));
  const tag = (name: string) => new RegExp(`^ +${name} +: (.+)$`, 'im').exec(program.complaint)?.[1]?.trim();
  const duration = Math.round(parseDurationSeconds(/Duration: ([\d:.]+)/.exec(program.complaint)?.[1]));
  return { title: tag('title') || UNTITLED, artist: tag('artist') || UNKNOWN, duration };
}
