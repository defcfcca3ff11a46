/** What travels, and nothing else does: the stored keys, and how each is taken apart into lists and put together. */

import { isRecord } from '../outside-values';
import {
  ART,
  ARTIST,
  type Entry,
  type EntryKind,
  FIELD,
  HEARD_SONG,
  LISTENS,
  listIn,
  type Parts,
  PLAYING,
  PLAYLIST,
  SONG,
  TITLED,
} from './entries';
import { HISTORY_LIST } from './items';
import { joinPlaylists, PLAYLIST_PART, PLAYLISTS, splitPlaylists } from './playlists';

export const CATEGORIES = ['library', 'settings', 'history'] as const;
export type Category = (typeof CATEGORIES)[number];

export interface Store {
  /** The storage key, and the name of its list. Further lists of it are named "key/…". */
  key: string;
  category: Category;
  kind: EntryKind;
  /** Stored as the text it is, not as JSON. */
  isPlain?: true;
  /** Takes apart what is stored, null for nothing. Answers null for what can't be read. */
  split(stored: unknown): Parts | null;
  join(parts: Parts, stored: unknown): unknown;
}

/** Each device writes one item into these, under its id. They have no store. */
export const DEVICE_LISTS = { listens: LISTENS, playing: PLAYING };
export type DeviceList = keyof typeof DEVICE_LISTS;

const MAX_HISTORY = 100;

const PLAIN_SETTINGS = [
  'plovik_theme_mode',
  'plovik_theme_accent',
  'plovik_theme_intensity',
  'plovik_theme_brightness',
  'plovik_palette_style',
  'plovik_mesh_brightness',
  'plovik_mesh_cfg',
  'plovik_font',
  'plovik_corner_radius',
  'plovik_glass_blur',
  'plovik_ui_alpha',
  'plovik_text_alpha',
  'plovik_cover_bg_brightness',
  'plovik_wavy_progress',
  'plovik_progress_knob',
  'plovik_progress_bg',
  'plovik_highlight_buttons',
  'plovik_icon_pack',
  'plovik_adv_intensity_bg',
  'plovik_crossfade',
  'plovik_lyrics_ease',
  'plovik_lyrics_speed',
];

export const STORES: readonly Store[] = [
  listStore('varnoli_favorites', 'library', SONG),
  { key: PLAYLISTS, category: 'library', kind: PLAYLIST, split: splitPlaylists, join: joinPlaylists },
  listStore('plovik_saved_albums', 'library', TITLED),
  listStore('plovik_followed_artists', 'library', ARTIST),
  listStore('plovik_blocked_tracks', 'settings', TITLED),
  blockedArtists('plovik_blocked_artists'),
  trims('plovik_track_trims'),
  trackArt('plovik_track_art'),
  ...PLAIN_SETTINGS.map(plainSetting),
  {
    ...listStore(HISTORY_LIST, 'history', HEARD_SONG),
    join: (parts) =>
      (parts.get(HISTORY_LIST) ?? [])
        .toSorted((a, b) => (Number(b.playedAt) || 0) - (Number(a.playedAt) || 0))
        .slice(0, MAX_HISTORY),
  },
];

export function storeOf(list: string): Store | undefined {
  const key = PLAYLIST_PART.test(list) ? PLAYLISTS : list;
  return STORES.find((store) => store.key === key);
}

/** Undefined for a list that doesn't travel. */
export function rulesOf(list: string): { category: Category; kind: EntryKind } | undefined {
  if (list === 'listens' || list === 'playing') return { category: 'history', kind: DEVICE_LISTS[list] };
  const part = PLAYLIST_PART.exec(list)?.[1];
  return part ? { category: 'library', kind: part === 'songs' ? SONG : FIELD } : storeOf(list);
}

/** A deleted playlist's name is kept, for a song that was added to it elsewhere brings it back. */
export function outlivesItsStore(list: string): boolean {
  return PLAYLIST_PART.exec(list)?.[1] === 'about';
}

function listStore(key: string, category: Category, kind: EntryKind): Store {
  return {
    key,
    category,
    kind,
    split: (stored) => partsOf(key, listIn(stored)?.filter(isRecord)),
    join: (parts) => parts.get(key) ?? [],
  };
}

function plainSetting(key: string): Store {
  return {
    key,
    category: 'settings',
    kind: FIELD,
    isPlain: true,
    split: (text) => partsOf(key, text === null ? [] : [{ key: 'value', text }]),
    join: (parts) => {
      const entry = parts.get(key)?.[0];
      return entry ? String(entry.text ?? '') : null;
    },
  };
}

function blockedArtists(key: string): Store {
  return {
    ...listStore(key, 'settings', ARTIST),
    split: (stored) =>
      partsOf(
        key,
        listIn(stored)?.map((name) => ({ name })),
      ),
    join: (parts) => (parts.get(key) ?? []).map(({ name }) => name),
  };
}

function trims(key: string): Store {
  return {
    key,
    category: 'settings',
    kind: FIELD,
    split: (stored) =>
      partsOf(
        key,
        recordsIn(stored)?.map(([song, trim]) => ({ ...trim, key: song })),
      ),
    join: (parts) => Object.fromEntries((parts.get(key) ?? []).map(({ key: song, ...trim }) => [song, trim])),
  };
}

/** Cover, banner and the banner's effects are items of their own: one of them may be a file that stays at home. */
function trackArt(key: string): Store {
  const fieldsOf = ([song, art]: [string, Entry]) =>
    Object.entries(art).map(([field, value]) => ({
      ...(isRecord(value) ? value : { image: value }),
      key: `${field} ${song}`,
    }));
  return {
    key,
    category: 'settings',
    kind: ART,
    split: (stored) => partsOf(key, recordsIn(stored)?.flatMap(fieldsOf)),
    join: (parts) => {
      const songs = new Map<string, Entry>();
      for (const { key: name, image, ...effects } of parts.get(key) ?? []) {
        const [, field, song] = /^(cover|banner|bannerFx) (.+)$/s.exec(String(name)) ?? [];
        if (!field || !song) continue;
        songs.set(song, { [field]: field === 'bannerFx' ? effects : image, ...songs.get(song) });
      }
      return Object.fromEntries(songs);
    },
  };
}

function partsOf(list: string, entries: Entry[] | undefined): Parts | null {
  return entries ? new Map([[list, entries]]) : null;
}

function recordsIn(stored: unknown): [string, Entry][] | undefined {
  if (stored === null) return [];
  if (!isRecord(stored)) return undefined;
  return Object.entries(stored).filter((entry): entry is [string, Entry] => isRecord(entry[1]));
}
