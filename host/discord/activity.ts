/** A page's request, or the film on screen, in the form that Discord takes. */

import type { LooseRecord } from '../../shared/bridge/channels';
import { SELVO_CONFIG } from '../../shared/config';
import {
  type ActivityType,
  activityType,
  cleanLine,
  fillTemplate,
  LONGEST_LABEL,
  pad2,
  SITE_BUTTON,
  SONG_BUTTON,
} from '../../shared/discord';

interface Button {
  label: string;
  url: string;
}

export interface DiscordActivity {
  type: ActivityType;
  details: string;
  state?: string;
  instance: false;
  /** Unix seconds. */
  timestamps?: { start: number; end?: number };
  assets?: { large_image: string; large_text?: string };
  buttons?: Button[];
}

export interface FilmNow {
  title: string;
  playing: boolean;
  /** Unix seconds. */
  since: number;
}

const PLAYER = 'Selvo Music';
const LONGEST_COVER = 300;
const LONGEST_LINK = 512;

export const unixSeconds = (): number => Math.floor(Date.now() / 1000);

/** Takes a `PresenceRequest`, or the bare song that older pages send. */
export function toActivity(message: LooseRecord): DiscordActivity {
  const request = typeof message.details === 'string' ? message : asRequest(message);
  const state = line(request.state);
  const timestamps = timesOf(request);
  const assets = coverOf(request);
  const buttons = [...songButton(request), ...siteButton(request, SITE_BUTTON)];
  return {
    type: activityType(request.type),
    details: line(request.details) || PLAYER,
    ...(state && { state }),
    instance: false,
    ...(timestamps && { timestamps }),
    ...(assets && { assets }),
    ...(buttons.length > 0 && { buttons }),
  };
}

export function filmActivity(settings: LooseRecord, { title, since }: FilmNow): DiscordActivity {
  const fill = (template: unknown) => fillTemplate(template, { titre: title, title, app: 'SELVO' });
  const [details, state] =
    settings.filmTitle === true
      ? [fill(settings.filmDetails) || cleanLine(title) || 'SELVO', fill(settings.filmState)]
      : ['Un film ou une série', 'Sur SELVO'];
  const buttons = siteButton(settings, 'Regarder sur Selvo');
  return {
    type: 3,
    details: pad2(details),
    ...(state && { state: pad2(state) }),
    instance: false,
    ...(settings.time !== 'none' && { timestamps: { start: since } }),
    ...(buttons.length > 0 && { buttons }),
  };
}

const line = (value: unknown) => pad2(cleanLine(value));

const wholeSeconds = (value: unknown) =>
  Number.isFinite(value) ? Math.floor(Math.max(0, Number(value))) : 0;

function asRequest(song: LooseRecord): LooseRecord {
  const state = cleanLine(song.artist) || PLAYER;
  return { ...song, details: song.title, state, time: song.isPlaying ? 'bar' : 'none' };
}

function timesOf({ time, position, duration }: LooseRecord): DiscordActivity['timestamps'] {
  if (time !== 'bar' && time !== 'elapsed') return undefined;
  const start = unixSeconds() - wholeSeconds(position);
  const length = time === 'bar' ? wholeSeconds(duration) : 0;
  return length > 0 ? { start, end: start + length } : { start };
}

function coverOf({ thumbnail, largeText }: LooseRecord): DiscordActivity['assets'] {
  if (typeof thumbnail !== 'string' || thumbnail.length > LONGEST_COVER) return undefined;
  // Covers of the local server carry this run's access token.
  if (!/^https?:\/\//i.test(thumbnail) || thumbnail.includes('127.0.0.1')) return undefined;
  const text = line(largeText);
  return { large_image: thumbnail, ...(text && { large_text: text }) };
}

function songButton({ url, buttonLabel }: LooseRecord): Button[] {
  if (typeof url !== 'string' || !url.startsWith('https://') || url.length > LONGEST_LINK) return [];
  return [{ label: cleanLine(buttonLabel, LONGEST_LABEL) || SONG_BUTTON, url }];
}

function siteButton({ selvoButton }: LooseRecord, label: string): Button[] {
  const url = SELVO_CONFIG.SERVER;
  return selvoButton !== false && url.startsWith('https://') ? [{ label, url }] : [];
}
