import path from 'node:path';
import { withoutTopic } from '../../shared/names';
import { BadRequest } from '../answers';
import type { Asked } from '../handler';
import { Program } from '../stream/program';
import { resolveBinary } from '../stream/program-lookup';
import { writeCoverTag } from './ogg-cover';

const FORMATS = ['mp3', 'm4a', 'opus', 'flac', 'wav', 'ogg'] as const;
type SongFormat = (typeof FORMATS)[number];

const LOSSLESS = ['flac', 'wav'];
const OGG = ['opus', 'ogg'];
const BITRATES: Record<string, string> = { '0': '320k', '2': '256k', '4': '192k', '5': '128k' };

/** What was asked for a song's file. */
export interface Encoding {
  title: string;
  artist: string;
  format: SongFormat;
  quality: string;
  /** The part to keep, in seconds; null for the song's own. */
  start: number | null;
  end: number | null;
  /** The sound comes with the listener's effects in it. */
  hasEffects: boolean;
}

export function readEncoding(query: Asked<'POST /api/encode'>['query']): Encoding {
  const { title = '', artist = '', quality = '' } = query;
  const start = readSeconds(query.start);
  const end = readSeconds(query.end);
  if (start && end && start >= end) throw new BadRequest('The part ends before it begins');
  return {
    title,
    artist: withoutTopic(artist),
    format: FORMATS.find((format) => format === query.format?.toLowerCase()) ?? 'mp3',
    quality: /^\d+$/.test(quality) ? quality : '0',
    start,
    end,
    hasEffects: query.effects === '1',
  };
}

function readSeconds(text = ''): number | null {
  const seconds = Number.parseFloat(text);
  return Number.isNaN(seconds) ? null : Math.max(0, seconds);
}

/** What a song's file is made from. */
export interface Source {
  /** A file in any form that ffmpeg reads. */
  sound: string;
  /** A JPEG file. */
  cover?: string | undefined;
}

/** Cuts, encodes and tags a song, whichever way its sound was got. Gives the file that it wrote into the folder. */
export async function encodeSong(
  { sound, cover }: Source,
  { title, artist, format, quality, start, end }: Encoding,
  folder: string,
  signal: AbortSignal,
): Promise<string> {
  // The ending tells ffmpeg the format.
  const output = path.join(folder, `encoded.${format}`);
  const picture = await coverArguments(cover, format, folder);
  const isOgg = OGG.includes(format);
  // Ogg keeps its tags with the stream, where those of the source would win over the file's.
  const tag = isOgg ? '-metadata:s:a' : '-metadata';
  const args = [
    ...['-y', '-v', 'error', '-nostdin', '-abort_on', 'empty_output'],
    ...(start ? ['-ss', String(start)] : []),
    ...(end ? ['-to', String(end)] : []),
    ...['-i', sound, ...picture, '-map', '0:a:0'],
    ...(LOSSLESS.includes(format) ? [] : ['-b:a', BITRATES[quality] ?? '320k']),
    // For a single channel its codecs refuse such bitrates.
    ...(isOgg ? ['-ac', '2'] : []),
    ...[tag, `title=${title}`, tag, `artist=${artist}`],
  ];
  await runFfmpeg([...args, output], signal);
  return output;
}

/** They follow the sound, and make the cover ffmpeg's second input. */
async function coverArguments(cover: Source['cover'], format: SongFormat, folder: string): Promise<string[]> {
  if (!cover || format === 'wav') return [];
  if (OGG.includes(format)) return ['-i', await writeCoverTag(cover, folder), '-map_metadata:s:a', '1:g'];
  return ['-i', cover, '-map', '1:v', '-c:v', 'copy', '-disposition:v', 'attached_pic'];
}

/**
 * For the first input: a cover of many more pixels than any real one is left alone, since decoding it takes gigabytes.
 * ffmpeg looks into covers also where only the sound is wanted.
 */
const SANE_COVERS = ['-max_pixels', '64000000'];

/** Runs ffmpeg to a good end, or fails; ends it at once when the signal fires. */
export async function runFfmpeg(args: string[], signal: AbortSignal): Promise<void> {
  const ffmpeg = await resolveBinary('ffmpeg');
  if (!ffmpeg) throw new Error('ffmpeg not found');
  signal.throwIfAborted();
  const program = new Program(ffmpeg, [...SANE_COVERS, ...args], { keep: 2000 });
  const stop = () => program.kill();
  signal.addEventListener('abort', stop, { once: true });
  try {
    const code = await program.ended;
    signal.throwIfAborted();
    if (code === 0) return;
    const [diskFull] = /no space left on device/i.exec(program.complaint) ?? [];
    throw new Error(diskFull ?? `ffmpeg exited with code ${code}`);
  } finally {
    signal.removeEventListener('abort', stop);
  }
}
