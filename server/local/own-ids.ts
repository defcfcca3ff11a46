/** The ids of the listener's own songs, which name their copies in the library folder too. */

import { createHash } from 'node:crypto';

/** The same file gets the same id again, wherever it is imported from. */
export function idOfFile(name: string, size: number): string {
  return idOfText(`${name}${size}`);
}

export function idOfText(text: string): string {
  return idOfHash(createHash('sha1').update(text).digest('hex'));
}

export function idOfHash(hash: string): string {
  return `local_${hash.slice(0, 12)}`;
}
