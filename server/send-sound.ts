import type { ServerResponse } from 'node:http';
import { type Readable, Transform } from 'node:stream';
import { pipeline } from 'node:stream/promises';

/** Some seconds of music, with what a file says of itself at its beginning. */
const ENOUGH_TO_START = 128 * 1024;
const HEAD_START_MS = 60;

/**
 * Lets the player begin with the first part of a song before the rest comes. A page that is handed megabytes at
 * once, as from this computer's own disk, takes them all in before it plays the first second.
 */
export async function sendSound(sound: Readable, response: ServerResponse): Promise<void> {
  let sent = 0;
  const beginningFirst = new Transform({
    transform(piece: Buffer, _, done) {
      const wasEnough = sent >= ENOUGH_TO_START;
      sent += piece.length;
      this.push(piece);
      if (wasEnough || sent < ENOUGH_TO_START) done();
      else setTimeout(done, HEAD_START_MS);
    },
  });
  await pipeline(sound, beginningFirst, response);
}
