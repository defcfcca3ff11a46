/** The files of Apple's "Request a copy of your data": tables and JSON, whose fields have had many names. */

import type { ImportSong } from '../../../../shared/imports';
import { isRecord } from '../../../shell/base';
import type { Library } from '../batch-import';
import { firstText } from '../export-fields';
import { parseAppleCSV } from './delimited-text';

/** A song without a playlist is a liked one. */
interface Filed {
  song: ImportSong;
  playlist: string;
}

/** For each column, the headers that mean it, the surest first. */
const COLUMNS = {
  title: [/^(?:title|name|track\s*name|song|song\s*name|track\s*description)$/, /title|song|track/],
  artist: [/^(?:artist|artist\s*name|artist\(s\)|creator|uploader)$/, /artist/],
  length: [/duration|time|length/],
  playlist: [/playlist|container/],
};

const MEMBERS = {
  title: ['title', 'name', 'trackName', 'song', 'track name', 'song name'],
  artist: ['artistName', 'artist', 'artist_name', 'artist name'],
  length: ['durationInMillis', 'duration', 'duration_ms', 'time', 'trackDuration', 'track duration'],
  playlist: ['playlistName', 'playlist', 'playlist name'],
};

export function parseAppleExport(text: string, fileName: string): Library {
  const filed = /\.json$/i.test(fileName) ? songsIn(JSON.parse(text), '') : songsOfTable(text);
  const playlists = new Map<string, ImportSong[]>();
  for (const { song, playlist } of filed) {
    if (!playlists.has(playlist)) playlists.set(playlist, []);
    playlists.get(playlist)?.push(song);
  }
  const likes = playlists.get('') ?? [];
  playlists.delete('');
  return { likes, playlists: [...playlists].map(([name, tracks]) => ({ name, tracks })) };
}

/** Seconds, from "3:25", "1:02:03", seconds or milliseconds. */
export function parseAppleDuration(text: string): number | undefined {
  const parts = text.split(':').map(Number);
  if (!text || parts.length > 3 || !parts.every(Number.isFinite)) return undefined;
  const amount = parts.reduce((sum, part) => sum * 60 + part);
  if (parts.length > 1) return amount;
  return Math.round(amount > 1000 ? amount / 1000 : amount);
}

function songsOfTable(text: string): Filed[] {
  const { headers, rows } = parseAppleCSV(text);
  const columns = Object.values(COLUMNS).map((patterns) =>
    patterns.flatMap((pattern) => headers.find((header) => pattern.test(header)) ?? []).at(0),
  );
  return rows.flatMap((row) => {
    const [title, artist, length = '', playlist = ''] = columns.map((header) => header && row.get(header));
    return title && artist ? [{ song: songOf(title, artist, length), playlist }] : [];
  });
}

function songsIn(value: unknown, outerPlaylist: string): Filed[] {
  if (Array.isArray(value)) return value.flatMap((entry) => songsIn(entry, outerPlaylist));
  if (!isRecord(value)) return [];
  const inLowerCase = new Map(Object.entries(value).map(([name, member]) => [name.toLowerCase(), member]));
  const member = (name: string) => value[name] ?? inLowerCase.get(name);
  const text = (names: string[]) => firstText(...names.map(member));

  const listName = text(['name', 'title']);
  const list = ['tracks', 'items'].map(member).find(Array.isArray);
  if (list && listName) return songsIn(list, listName);

  const playlist = text(MEMBERS.playlist) || outerPlaylist;
  const [title, artist, length] = [text(MEMBERS.title), text(MEMBERS.artist), text(MEMBERS.length)];
  // Albums have a title and an artist too.
  const isSong = /^songs?$/.test(text(['type'])) || length || playlist || value.contentDescriptor;
  if (title && artist && isSong) return [{ song: songOf(title, artist, length), playlist }];
  return songsIn(Object.values(value), playlist);
}

function songOf(title: string, artist: string, length: string): ImportSong {
  const duration = parseAppleDuration(length);
  return { title, artist, ...(duration && { duration }) };
}
