/** What the music page asks the host to show on Discord. */

/** The word before the application's name: playing, listening, watching. */
export type ActivityType = 0 | 2 | 3;

export interface PresenceRequest {
  type: ActivityType;
  details: string;
  state: string;
  largeText: string;
  thumbnail: string;
  /** "bar" or "elapsed"; anything else shows no time. */
  time: string;
  /** Seconds. */
  duration: number;
  position: number;
  url: string;
  buttonLabel: string;
  selvoButton: boolean;
  clientId: string;
}

export interface FilmPresenceConfig {
  on: boolean;
  film: boolean;
  filmDetails: string;
  filmState: string;
  filmTitle: boolean;
  selvoButton: boolean;
  time: string;
  clientId: string;
}

export const LONGEST_LINE = 128;
export const LONGEST_LABEL = 30;
export const SONG_BUTTON = 'Écouter';
export const SITE_BUTTON = 'Découvrir Selvo';

export const activityType = (value: unknown): ActivityType => (value === 0 || value === 3 ? value : 2);

/** A Discord application's id; empty for anything else. */
export function applicationId(value: unknown): string {
  return typeof value === 'string' && /^\d{17,20}$/.test(value) ? value : '';
}

/** One line of a status. */
export function cleanLine(value: unknown, limit = LONGEST_LINE): string {
  if (typeof value !== 'string') return '';
  // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is taken out
  const line = value.replace(/[\x00-\x1f\s]+/g, ' ').trim();
  // Half an emoji is no text, and Discord would refuse the whole status.
  return line.slice(0, limit).replace(/[\ud800-\udbff]$/, '');
}

/** Discord refuses a line of one character. */
export const pad2 = (line: string): string => (line ? line.padEnd(2) : '');

/** Puts the values in the place of their `{name}`; other braces stay as they are. */
export function fillTemplate(template: unknown, values: Record<string, string>): string {
  if (typeof template !== 'string') return '';
  const filled = (written: string, name: string) =>
    Object.hasOwn(values, name) ? (values[name] ?? '') : written;
  return cleanLine(template.replace(/\{(\w+)\}/g, filled));
}
