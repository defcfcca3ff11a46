import type { ServerResponse } from 'node:http';
import type { ImportedList, ImportFailure, ImportSong } from '../../../shared/imports';
import { sendJson } from '../../answers';

/** A failure, with the HTTP status that it is answered with. */
export type Refusal = ImportFailure & { httpStatus: number };

export type Outcome<Song = ImportSong> = ImportedList<Song> | Refusal;

/** The page classes failures by the words of `error`: they can't be reworded here alone. */
export function refusal(
  httpStatus: number,
  error: string,
  classes: Pick<ImportFailure, 'code' | 'status'> = {},
): Refusal {
  return { httpStatus, success: false, error, ...classes };
}

/** A failure whose body repeats the status. */
export const classed = (status: number, error: string): Refusal => refusal(status, error, { status });

/** Nobody should take a list with holes for the whole one. */
export function countUnread<Song>(list: ImportedList<Song>, listed: number): ImportedList<Song> {
  const unread = listed - list.tracks.length;
  return unread > 0 ? { ...list, unread } : list;
}

export function sendOutcome(response: ServerResponse, outcome: Outcome<unknown>): void {
  const { httpStatus, ...result } = { httpStatus: 200, ...outcome };
  sendJson(response, httpStatus, result);
}

/** The link as an address, where it is one of the web. */
export function webAddress(link: string): URL | undefined {
  const url = URL.canParse(link) ? new URL(link) : undefined;
  return url?.protocol === 'https:' || url?.protocol === 'http:' ? url : undefined;
}

export function isOnDomain({ hostname }: URL, domain: string): boolean {
  return hostname === domain || hostname.endsWith(`.${domain}`);
}
