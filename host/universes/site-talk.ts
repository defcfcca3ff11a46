/**
 * Talking with a site that has no bridge. The host runs scripts in it, and those answer with console lines.
 * The site can read the scripts and write such lines itself, so a line is never more than the site's own word.
 */

import { LINES_PER_SECOND } from '../../shared/anime/lines';
import type { LooseRecord } from '../../shared/bridge/channels';
import { isRecord } from '../../shared/outside-values';

const MAX_LINE = 1500;

/** Checked inside the script too: the page may have moved on while the script was on its way. */
export function onlyOn(origin: string, script: string): string {
  return `if (location.origin === ${JSON.stringify(origin)} && window === top) {\n${script}\n}`;
}

/** The one way for a value into a script: as data, never as code. */
export function asData(value: unknown): string {
  return `JSON.parse(${JSON.stringify(JSON.stringify(value))})`;
}

/** A call of a function that stands alone, as text. */
export function callOf<Args extends unknown[]>(act: (...args: Args) => unknown, ...args: Args): string {
  return `(${act})(...${asData(args)})`;
}

/** Hears one site. A page that floods its console is heard a little, and no more. */
export class LineReader {
  private second = 0;
  private heard = 0;

  /** The record after a line's prefix; null for a line of another kind, a long one, or one without a record. */
  read(line: string, prefix: string): LooseRecord | null {
    if (line.length >= MAX_LINE || !line.startsWith(prefix) || !this.hasTime()) return null;
    try {
      const value: unknown = JSON.parse(line.slice(prefix.length));
      return isRecord(value) ? value : null;
    } catch {
      return null;
    }
  }

  private hasTime(): boolean {
    const second = Math.floor(performance.now() / 1000);
    if (second !== this.second) this.heard = 0;
    this.second = second;
    return ++this.heard <= LINES_PER_SECOND;
  }
}
