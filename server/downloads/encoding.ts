import type { Query } from '../api-server';
import { Program } from '../stream/program';
import { resolveBinary } from '../stream/program-lookup';

const FORMATS = ['mp3', 'm4a', 'opus', 'flac', 'wav', 'ogg'] as const;
type SongFormat = (typeof FORMATS)[number];

const LOSSLESS = ['flac', 'wav'];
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
}

export function readEncoding(query: Query): Encoding {
  const { title = '', artist = '', quality = '' } = query;
  return {
    title,
    artist,
    format: FORMATS.find((format) => format === query.format?.toLowerCase()) ?? 'mp3',
    quality: /^\d+$/.test(quality) ? quality : '0',
    start: readSeconds(query.start),
    end: readSeconds(query.end),
  };
}

function readSeconds(text = ''): number | null {
  const seconds = Number.parseFloat(text);
  return Number.isNaN(seconds) ? null : Math.max(0, seconds);
}

/** The output's ending tells ffmpeg the format. */
export function encodingArgs(
  source: string,
  output: string,
  { title, artist, format, quality, start, end }: Encoding,
): string[] {
  return [
    ...['-y', '-v', 'error', '-nostdin'],
    ...(start ? ['-ss', String(start)] : []),
    ...(end ? ['-to', String(end)] : []),
    ...['-i', source, '-vn'],
    ...(LOSSLESS.includes(format) ? [] : ['-b:a', BITRATES[quality] ?? '320k']),
    // For a single channel these two refuse such bitrates.
    ...(['opus', 'ogg'].includes(format) ? ['-ac', '2'] : []),
    ...['-metadata', `title=${title}`, '-metadata', `artist=${artist}`],
    output,
  ];
}

/** Runs ffmpeg to a good end, or fails; ends it at once when the signal fires. */
export async function runFfmpeg(args: string[], signal: AbortSignal): Promise<void> {
  const ffmpeg = await resolveBinary('ffmpeg');
  if (!ffmpeg) throw new Error('ffmpeg not found');
  signal.throwIfAborted();
  const program = new Program(ffmpeg, args, { keep: 2000 });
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
