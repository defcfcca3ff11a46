/** Anybody can publish lyrics, and a page that draws a book stands still at each play. */

const MOST_LINES = 1000;
const LONGEST_LINE = 2000;

/** No song has more. */
export function songSized(lyrics: string): string {
  const lines = lyrics.split('\n', MOST_LINES);
  return lines.map((line) => line.slice(0, LONGEST_LINE)).join('\n');
}

export function songSizedLines<Line>(lines: readonly Line[]): Line[] {
  return lines.slice(0, MOST_LINES);
}
