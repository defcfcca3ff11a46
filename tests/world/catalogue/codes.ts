import { createHash } from 'node:crypto';

/** Nine digits that are always the same for a text. */
export function numberFor(text: string): number {
  return 100_000_000 + (createHash('sha1').update(text).digest().readUInt32BE() % 900_000_000);
}

/** Letters, digits, "_" and "-", always the same for a text. */
export function codeFor(text: string, length: number): string {
  return createHash('sha1').update(text).digest('base64url').slice(0, length);
}

/** YouTube's ids are eight bytes, written as eleven characters: not every character can be the last. */
export function videoIdFor(text: string): string {
  return createHash('sha1').update(text).digest().subarray(0, 8).toString('base64url');
}
