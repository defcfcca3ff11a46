import { mkdir, mkdtemp, readdir, rename, rm } from 'node:fs/promises';
import { homedir } from 'node:os';
import path from 'node:path';
import { AUDIO_EXTS, extensionOf } from '../../shared/audio-file-check';
import { sendText } from '../answers';
import type { Call } from '../api-server';
import { core } from '../core';
import { sendFileWithRange } from '../file-range';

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

export function sanitizeFilename(text: string): string {
  return (text || 'track')
    .replace(/[<>:"/\\|?*]/g, '')
    .replace(UNSEEN, '')
    .replace(/\s+/g, ' ')
    .trim();
}

/** A song's file name, without its ending. */
export function savedName(artist: string, title: string): string {
  // A dot in front would hide the file.
  const by = sanitizeFilename(artist || 'unknown artist').replace(/^[. ]+/, '');
  const name = `${by} - ${sanitizeFilename(title || 'untitled')}`;
  if (Buffer.byteLength(name) <= LONGEST_NAME) return name;
  // The last character may have been cut in two.
  return Buffer.from(name)
    .subarray(0, LONGEST_NAME)
    .toString()
    .replace(/\uFFFD+$/, '');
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
  return files.get(savedName(artist, title).toLowerCase()) ?? null;
}

async function listSongs(dir: string): Promise<Map<string, string>> {
  const entries = await readdir(dir, { withFileTypes: true }).catch(() => []);
  const songs = entries.filter((entry) => entry.isFile() && isSong(entry.name));
  return new Map(songs.map(({ name }) => [path.parse(name).name.toLowerCase(), name]));
}

function isSong(name: string): boolean {
  return AUDIO_EXTS.includes(extensionOf(name));
}

export async function handleDownloadedTrack(call: Call): Promise<void> {
  const name = path.basename(call.query.name ?? '');
  const sent = isSong(name) && (await sendFileWithRange(call, path.join(getDownloadsDir(), name)));
  if (!sent) sendText(call.response, 404, 'File not found in downloads');
}

// ---- Files on their way into the folder

export interface SavedFile {
  filename: string;
  directory: string;
}

/** A folder for one piece of work, on the same disk as the finished songs. */
export interface Workshop {
  folder: string;
  /** Moves a finished file among the songs; an older one of that name is replaced in one step. */
  keep(file: string, filename: string): Promise<SavedFile>;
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
  const keep = async (file: string, filename: string) => {
    await rename(file, path.join(directory, filename));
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
