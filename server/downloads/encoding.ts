import { Program } from '../stream/program';
import { resolveBinary } from '../stream/program-lookup';

const FORMATS = ['mp3', 'm4a', 'opus', 'flac', 'wav', 'ogg'] as const;
export type SongFormat = (typeof FORMATS)[number];

const LOSSLESS = ['flac', 'wav'];
const BITRATES: Record<string, string> = { '0': '320k', '2': '256k', '4': '192k', '5': '128k' };

export interface Encoding {
  source: string;
  /** Its ending tells ffmpeg the format. */
  output: string;
  format: SongFormat;
  quality: string;
  title: string;
  artist: string;
  /** The part to keep, in seconds. */
  start?: number | null;
  end?: number | null;
}

export function readFormat(text = ''): SongFormat {
  return FORMATS.find((format) => format === text.toLowerCase()) ?? 'mp3';
}

export function readQuality(text = ''): string {
  return /^\d+$/.test(text) ? text : '0';
}

export function encodingArgs({
  source,
  output,
  format,
  quality,
  title,
  artist,
  start,
  end,
}: Encoding): string[] {
  return [
    ...['-y', '-v', 'error', '-nostdin'],
    ...(start ? ['-ss', String(start)] : []),
    ...(end ? ['-to', String(end)] : []),
    ...['-i', source],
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
    if (code !== 0) throw new Error(`ffmpeg exited with code ${code}`);
  } finally {
    signal.removeEventListener('abort', stop);
  }
}
