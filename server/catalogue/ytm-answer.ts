import { ledBy, withoutTopic } from '../../shared/names';
import type { Track } from '../../shared/track';
import { at, listAt, textAt } from './json';
import { channelId } from './youtube-ids';

/** An artist that a line of text links to. */
export interface CreditedArtist {
  name: string;
  id: string;
}

/** YouTube Music's texts come in runs, each with its own link. */
export function runsText(text: unknown): string {
  return joinRuns(listAt(text, 'runs'));
}

function joinRuns(runs: readonly unknown[]): string {
  return runs
    .map((run) => textAt(run, 'text'))
    .join('')
    .trim();
}

/** The parts of a line such as "Song • Artist • Album • 3:20". */
export function bulletParts(runs: readonly unknown[]): string[] {
  const parts: unknown[][] = [[]];
  for (const run of runs) {
    if (textAt(run, 'text') === ' • ') parts.push([]);
    else parts.at(-1)?.push(run);
  }
  return parts.map(joinRuns).filter(Boolean);
}

export function artistRuns(runs: unknown): CreditedArtist[] {
  const credited: CreditedArtist[] = [];
  for (const run of listAt(runs)) {
    const name = withoutTopic(textAt(run, 'text'));
    const id = channelId(at(run, 'navigationEndpoint', 'browseEndpoint', 'browseId'));
    if (name && id) credited.push({ name, id });
  }
  return credited;
}

/** What an artist's link tells about a song, beside the text of its credit. */
export function linkedCredit(
  credit: string,
  first: CreditedArtist | undefined,
): Pick<Track, 'artistId' | 'leadArtist'> {
  return first?.id ? { artistId: first.id, ...ledBy(credit, first.name) } : {};
}

/** The text of a row's column, as an object with runs. */
export function columnText(row: unknown, column: number): unknown {
  return at(row, 'flexColumns', column, 'musicResponsiveListItemFlexColumnRenderer', 'text');
}

export function lastPicture(thumbnail: unknown): string {
  return textAt(listAt(thumbnail, 'musicThumbnailRenderer', 'thumbnail', 'thumbnails').at(-1), 'url');
}

/** Picture addresses end with their size: "=w60-h60-l90-rj". Others stay as they are. */
export function withPictureSize(address: string, size: string): string {
  return address.replace(/=w\d+-h\d+[^&]*$/, `=${size}`);
}

export const COVER_SIZE = 'w544-h544';

/** Reads "3:45" and "1:02:05"; anything else is 0. */
export function parseYtmDuration(text: string | null | undefined): number {
  const length = (text ?? '').trim();
  if (!/^\d+(?::\d{1,2}){1,2}$/.test(length)) return 0;
  return length.split(':').reduce((total, part) => total * 60 + Number(part), 0);
}

export function explicitBadge(row: unknown): boolean {
  return [...listAt(row, 'badges'), ...listAt(row, 'subtitleBadges')].some((entry) => {
    const badge = at(entry, 'musicInlineBadgeRenderer');
    const label = textAt(badge, 'accessibilityData', 'accessibilityData', 'label');
    return textAt(badge, 'icon', 'iconType') === 'MUSIC_EXPLICIT_BADGE' || /explicit/i.test(label);
  });
}
