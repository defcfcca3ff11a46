import { log } from '../core';
import { Program } from '../stream/program';

/** A program's own failure, in the words that it complained with. */
export class ExitError extends Error {
  constructor(
    message: string,
    readonly code: number | null,
  ) {
    super(message);
  }
}

/** Runs a program that unpacks or updates a tool, and gives what it printed. */
export async function run(bin: string, args: string[], limitMs = 600_000): Promise<string> {
  const program = new Program(bin, args);
  const timer = setTimeout(() => program.stop(), limitMs);
  try {
    const code = await program.ended.catch((error: Error) => {
      log('error', `${bin} spawn error`, error);
      throw error;
    });
    if (program.stopped) throw new Error(`${bin} timed out`);
    if (code === 0) return program.output;
    const complaint = program.complaint.trim();
    log('error', `${bin} exited with ${code}`, complaint.split('\n').slice(-20).join('\n'));
    throw new ExitError(complaint || `${bin} exited with ${code}`, code);
  } finally {
    clearTimeout(timer);
  }
}
