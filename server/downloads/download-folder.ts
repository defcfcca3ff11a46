import { existsSync } from 'node:fs';
import { mkdir, mkdtemp, readdir, rm } from 'node:fs/promises';
import { homedir } from 'node:os';
import path from 'node:path';
import type { SavedFile } from '../../shared/api';
import { AUDIO_EXTS, extensionOf } from '../../shared/audio-file-check';
import { withoutTopic } from '../../shared/names';
import { sendText } from '../answers';
import { core } from '../core';
import { sendFileWithRange } from '../file-range';
import type { Served } from '../handler';
import { moveIntoPlace } from '../move-into-place';
import type { Encoding } from './encoding';

/** The folder in which the listener keeps songs as ordinary files, and how they are found there again. */

const DOWNLOADS_INDEX_TTL = 15_000;

/** Most systems take 255 bytes, the ending included. */
const LONGEST_NAME = 240;

/** Control characters that aren't blanks, and marks that turn the text round and so disguise a file's ending. */
const UNSEEN = /(?!\s)\p{Cc}|\p{Bidi_Control}/gu;

interface Index {
  dir: string;
  until: number;
  /** The songs' file names, by the name without its ending in lower case. */
  files: Promise<Map<string, string>>;
}

let downloadsIndex: Index | null = null;

/** Asked each time: the listener can choose another folder at any moment. */
export function getDownloadsDir(): string {
  return core.downloadDir() ?? path.join(homedir(), 'Downloads');
}

function sanitizeFilename(text: string): string {
  return (text || 'track')
    .replace(/[<>:"/\\|?*]/g, '')
    .replace(UNSEEN, '')
    .replace(/\s+/g, ' ')
    .trim();
}

/** A song's file name, without its ending. */
export function savedName(artist: string, title: string, mark = ''): string {
  // A dot in front would hide the file.
  const by = sanitizeFilename(artist || 'unknown artist').replace(/^[. ]+/, '');
  const name = `${by} - ${sanitizeFilename(title || 'untitled')}`;
  const room = LONGEST_NAME - mark.length;
  if (Buffer.byteLength(name) <= room) return name + mark;
  // The last character may have been cut in two.
  return (
    Buffer.from(name)
      .subarray(0, room)
      .toString()
      .replace(/\uFFFD+$/, '') + mark
  );
}

/**
 * Only the song as it is gets the song's name, since a file of that name plays in its place. A part is named by
 * its times. Effects can't be told from a name, so those files are numbered and replace nothing.
 */
function fileNameOf({ artist, title, format, start, end, hasEffects }: Encoding, directory: string): string {
  const marked = (mark: string) => `${savedName(artist, title, mark)}.${format}`;
  if (start || end) return marked(` [${clock(start ?? 0)}-${end ? clock(end) : 'end'}]`);
  if (!hasEffects) return marked('');
  let name = marked(' [effects]');
  for (let count = 2; existsSync(path.join(directory, name)); count++) name = marked(` [effects ${count}]`);
  return name;
}

/** "1m05s": file names hold no colons. */
function clock(seconds: number): string {
  const tenths = Math.round(seconds * 10);
  const rest = (tenths % 600) / 10;
  return `${Math.floor(tenths / 600)}m${rest < 10 ? '0' : ''}${rest}s`;
}

/** The file that holds the song, whatever its format; null when there is none. */
export async function findDownloadedFile(
  title: string,
  artist: string,
  dir = getDownloadsDir(),
): Promise<string | null> {
  if (!title && !artist) return null;
  if (downloadsIndex?.dir !== dir || downloadsIndex.until < Date.now()) {
    downloadsIndex = { dir, until: Date.now() + DOWNLOADS_INDEX_TTL, files: listSongs(dir) };
  }
  const files = await downloadsIndex.files;
  // Earlier versions named many an artist by a channel.
  const by = withoutTopic(artist);
  const names = [by, `${by} - Topic`].map((name) => savedName(name, title).toLowerCase());
  return names.map((name) => files.get(name)).find(Boolean) ?? null;
}

async function listSongs(dir: string): Promise<Map<string, string>> {
  const entries = await readdir(dir, { withFileTypes: true }).catch(() => []);
  const songs = entries.filter((entry) => entry.isFile() && isSong(entry.name));
  return new Map(songs.map(({ name }) => [path.parse(name).name.toLowerCase(), name]));
}

function isSong(name: string): boolean {
  return AUDIO_EXTS.includes(extensionOf(name));
}

export async function handleDownloadedTrack(call: Served<'GET /api/downloaded-track'>): Promise<void> {
  const name = path.basename(call.query.name ?? '');
  const sent = isSong(name) && (await sendFileWithRange(call, path.join(getDownloadsDir(), name)));
  if (!sent) sendText(call.response, 404, 'File not found in downloads');
}

// ---- Files on their way into the folder

/** A folder for one piece of work, on the same disk as the finished songs. */
export interface Workshop {
  folder: string;
  /** Moves a finished file among the songs; an older one of that name is replaced in one step. */
  keep(file: string, encoding: Encoding): Promise<SavedFile>;
}

/**
 * Whatever fails or is cancelled in its own workshop has touched no other file: the workshop is deleted afterwards
 * with everything in it, and nothing else ever is.
 */
export async function inWorkshop<Result>(work: (workshop: Workshop) => Promise<Result>): Promise<Result> {
  const directory = getDownloadsDir();
  const tmp = unfinishedDir(directory);
  await mkdir(tmp, { recursive: true });
  const folder = await mkdtemp(path.join(tmp, 'run_'));
  const keep = async (file: string, encoding: Encoding) => {
    const filename = fileNameOf(encoding, directory);
    await moveIntoPlace(file, path.join(directory, filename));
    downloadsIndex = null;
    return { filename, directory };
  };
  try {
    return await work({ folder, keep });
  } finally {
    await rm(folder, { recursive: true, force: true, maxRetries: 3 }).catch(() => {});
  }
}

export function unfinishedDir(directory = getDownloadsDir()): string {
  return path.join(directory, '.tmp');
}

/** Workshops and raw sound. Other programs may use a folder of the same name. */
const UNFINISHED = /^(?:run_[A-Za-z\d]{6}|(?:raw|render)_\d+_[a-z\d]{6}\.wav)$/;

/** For the start: removes what downloads were working on when the application last ended. */
export async function dropUnfinishedDownloads(): Promise<void> {
  const dir = unfinishedDir();
  for (const name of await readdir(dir).catch(() => [])) {
    if (UNFINISHED.test(name))
      await rm(path.join(dir, name), { recursive: true, force: true }).catch(() => {});
  }
}
