/** How the script in the anime site speaks: in console lines, each with a record as JSON after its prefix. */

/** The token is the music page's, and new with each of its loads. */
export function linePrefix(token: string): string {
  return `selvo-browser:music:${token}w:`;
}

/** Eight letters and digits. */
export function shortId(): string {
  return Array.from(crypto.getRandomValues(new Uint8Array(8)), (byte) => (byte % 36).toString(36)).join('');
}
