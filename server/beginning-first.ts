import { setTimeout as wait } from 'node:timers/promises';

/** Some seconds of music, with what a file says of itself at its beginning. */
const ENOUGH_TO_START = 128 * 1024;
const HEAD_START_MS = 60;

/**
 * Lets the player begin with the first part of a song before the rest comes. A page that is handed megabytes at
 * once, as from this computer's own disk, takes them all in before it plays the first second.
 */
export async function* beginningFirst(
  sound: AsyncIterable<Buffer>,
  { signal }: { signal?: AbortSignal } = {},
): AsyncGenerator<Buffer> {
  let sent = 0;
  for await (const piece of sound) {
    const wasEnough = sent >= ENOUGH_TO_START;
    sent += piece.length;
    yield piece;
    if (!wasEnough && sent >= ENOUGH_TO_START) await wait(HEAD_START_MS, undefined, signal && { signal });
  }
}
