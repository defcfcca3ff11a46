import { Program } from '../stream/program';
import { resolveBinary } from '../stream/program-lookup';

/**
 * For the first input: a cover of many more pixels than any real one is left alone, since decoding it takes gigabytes.
 * ffmpeg looks into covers also where only the sound is wanted.
 */
export const SANE_COVERS = ['-max_pixels', '64000000'];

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
