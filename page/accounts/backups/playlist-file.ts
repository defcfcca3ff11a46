/**
 * Playlists as a JSON file, to hand to somebody else. Such a file comes from anywhere: only texts and numbers count,
 * and a song that points neither at YouTube, SoundCloud nor an own file is just a name to be looked up.
 */

import { LIMITS } from '../../../shared/library/outside-songs';
import { cleanText, httpsAddress, isRecord } from '../../../shared/outside-values';
import { isSearchPlatform } from '../../../shared/songs/sources';
import { isVideoId } from '../../../shared/songs/video-id';
import type { Track } from '../../../shared/track';
import { videoOf } from '../../library/sharing/share-rows';

type Fields = Record<string, unknown>;

interface Names {
  title: string;
  artist: string;
  album?: string;
  duration?: number;
  thumbnail?: string;
}

export type SongToFind = Names & { needsMatch: true };
export type FileSong = SongToFind | (Names & Pick<Track, 'id' | 'platform'> & { url?: string });

export interface FilePlaylist {
  name: string;
  tracks: FileSong[];
  description?: string;
  cover?: string;
}

const UNNAMED = 'Imported playlist';
const OWN_FILE_ID = /^local_[\w-]{1,64}$/;
const YOUTUBE_HOST = /^(?:(?:www|m|music)\.)?youtube\.com$/;
const SOUNDCLOUD_HOST = /^(?:(?:www|m)\.)?soundcloud\.com$/;
const DAY_S = 86_400;

// ---- Writing

export function playlistFile(playlists: readonly unknown[], { appVersion }: { appVersion: string }) {
  return {
    app: 'Plovik',
    appVersion,
    exportedAt: new Date().toISOString(),
    playlists: playlists.filter(isRecord).map((playlist) => ({
      name: cleanText(playlist.name, 100) || 'untitled',
      tracks: (Array.isArray(playlist.tracks) ? playlist.tracks : []).filter(isRecord).map(exportTrack),
      ...extrasOf(playlist),
    })),
  };
}

function exportTrack(song: Fields): Fields {
  const id = cleanText(song.id, 200);
  const names = {
    title: cleanText(song.title, 300),
    artist: cleanText(song.artist, 300),
    ...factsOf(song),
    id,
  };
  // The file, its path and the local server's address stay on this computer.
  if (song.platform === 'local' || song.isLocal || OWN_FILE_ID.test(id)) {
    return { ...names, platform: 'local', source: 'local' };
  }
  const url = httpsAddress(song.url) || (isVideoId(id) ? videoOf(id).url : '');
  const platform = isSearchPlatform(song.platform) ? song.platform : 'youtube';
  const picture = httpsAddress(song.thumbnail) || httpsAddress(song.cover);
  return {
    ...names,
    url,
    platform,
    source: platform,
    ...(picture && { thumbnail: picture, cover: picture }),
  };
}

// ---- Reading

/** Never fails: a text that is no such file holds no playlist. */
export function parsePlaylistFile(text: string): FilePlaylist[] {
  let room: number = LIMITS.tracks;
  return entriesIn(text)
    .slice(0, LIMITS.playlists)
    .filter(hasSongList)
    .map((entry) => {
      const tracks: FileSong[] = [];
      for (const value of entry.tracks.slice(0, LIMITS.tracksPerPlaylist)) {
        const song = tracks.length < room ? cleanSharedTrack(value) : null;
        if (song) tracks.push(song);
      }
      room -= tracks.length;
      return { name: cleanText(entry.name || entry.title, 100) || UNNAMED, tracks, ...extrasOf(entry) };
    });
}

function entriesIn(text: string): unknown[] {
  if (text.length > LIMITS.fileBytes) return [];
  let file: unknown;
  try {
    file = JSON.parse(text.replace(/^\uFEFF/, ''));
  } catch {
    return [];
  }
  if (isRecord(file)) return Array.isArray(file.playlists) ? file.playlists : [file];
  if (!Array.isArray(file)) return [];
  if (file.some(hasSongList)) return file;
  return file.some((song) => isRecord(song) && (song.title || song.id || song.url)) ? [{ tracks: file }] : [];
}

function hasSongList(entry: unknown): entry is Fields & { tracks: unknown[] } {
  return isRecord(entry) && Array.isArray(entry.tracks);
}

export function cleanSharedTrack(song: unknown): FileSong | null {
  if (!isRecord(song)) return null;
  const title = cleanText(song.title || song.name || song.trackName, 300);
  const artist = cleanText(song.artist || song.artistName || song.author || song.uploader, 300);
  const names = { title: title || 'Unknown', artist, ...factsOf(song) };
  const picture = [song.thumbnail, song.cover, song.image, song.artworkUrl].map(httpsAddress).find(Boolean);
  const pictured = picture ? { thumbnail: picture } : {};
  const platform = cleanText(song.platform || song.source, 40).toLowerCase();
  const id = cleanText(song.id, 200);
  const toFind = title ? { ...names, ...pictured, needsMatch: true as const } : null;

  if (OWN_FILE_ID.test(id)) return { ...names, id, platform: 'local' };
  if (platform === 'local') return toFind;

  const url = httpsAddress(song.url);
  const address = url ? new URL(url) : null;
  if (address && SOUNDCLOUD_HOST.test(address.hostname) && address.pathname !== '/') {
    return { ...names, id: id || url, platform: 'soundcloud', url, thumbnail: picture ?? '' };
  }
  const videoId = [platform === 'soundcloud' ? '' : id, address && videoIdIn(address)].find(isVideoId);
  return videoId ? { ...names, ...videoOf(videoId), ...pictured } : toFind;
}

function videoIdIn({ hostname, pathname, searchParams }: URL): string | undefined {
  if (hostname === 'youtu.be') return pathname.slice(1);
  if (!YOUTUBE_HOST.test(hostname)) return undefined;
  return searchParams.get('v') || /^\/(?:shorts|embed)\/([^/]*)/.exec(pathname)?.[1];
}

// ---- Both ways

function factsOf(song: Fields): Pick<Names, 'album' | 'duration'> {
  const album = cleanText(song.album, 300);
  const number = (value: unknown) => Number(cleanText(value, 40));
  const lengths = [number(song.duration), number(song.durationMs) / 1000, number(song.duration_ms) / 1000];
  const seconds = lengths.find((length) => length > 0) ?? DAY_S;
  return { ...(album && { album }), ...(seconds < DAY_S && { duration: Math.round(seconds) }) };
}

function extrasOf(playlist: Fields): Pick<FilePlaylist, 'description' | 'cover'> {
  const description = cleanText(playlist.description, 500);
  const cover = httpsAddress(playlist.cover);
  return { ...(description && { description }), ...(cover && { cover }) };
}
