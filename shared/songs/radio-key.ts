import { nameKey } from '../names';

/** How the page tells the server which songs a radio must not bring again. */
export function radioTrackKey(song: { artist?: string; title?: string } | null): string {
  return `${nameKey(song?.artist)}::${nameKey(song?.title)}`;
}
