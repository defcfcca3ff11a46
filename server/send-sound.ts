import type { ServerResponse } from 'node:http';
import type { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';

/** Some seconds of music, with what a file says of itself at its beginning. */
const ENOUGH_TO_START = 128 * 1024;
const HEAD_START_MS = 60;

/**
 * Lets the player begin with the first part of a song before the rest comes. A page that is handed megabytes at
 * once, as from this computer's own disk, takes them all in before it plays the first second.
 */
export async function sendSound(sound: Readable, response: ServerResponse): Promise<void> {
  const sending = pipeline(sound, response);
  let sent = 0;
  const count = (piece: Buffer) => {
    sent += piece.length;
    if (sent < ENOUGH_TO_START) return;
    sound.off('data', count);
    response.cork();
    setTimeout(() => response.uncork(), HEAD_START_MS);
  };
  sound.on('data', count);
  await sending;
}
