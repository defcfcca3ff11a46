/** How the script in the anime site speaks: in console lines, each with a record as JSON after its prefix. */

/** The token is the music page's, and new with each of its loads. */
export function linePrefix(token: string): string {
  return `selvo-browser:music:${token}w:`;
}

/** What the host hears of a site, so that one that floods its console can't choke the music page. */
export const LINES_PER_SECOND = 120;

/** Eight letters and digits. */
export function shortId(): string {
  return Array.from(crypto.getRandomValues(new Uint8Array(8)), (byte) => (byte % 36).toString(36)).join('');
}
