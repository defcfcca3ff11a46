import { log } from '../core';
import { Program } from '../stream/program';

/** Runs a program that unpacks or updates a tool; fails with what it complained about. */
export async function run(bin: string, args: string[], limitMs = 600_000): Promise<void> {
  const program = new Program(bin, args);
  const timer = setTimeout(() => program.stop(), limitMs);
  try {
    const code = await program.ended.catch((error: Error) => {
      log('error', `${bin} spawn error`, error);
      throw error;
    });
    if (program.stopped) throw new Error(`${bin} timed out`);
    if (code === 0) return;
    const complaint = program.complaint.trim();
    log('error', `${bin} exited with ${code}`, complaint.split('\n').slice(-20).join('\n'));
    throw new Error(complaint || `${bin} exited with ${code}`);
  } finally {
    clearTimeout(timer);
  }
}
