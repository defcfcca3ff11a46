import { cleanTrackId } from '../core';
import { origins } from '../outside/origins';

/** The video id of a YouTube address, empty for any other. */
function youtubeVideoId(address: string): string {
  if (!URL.canParse(address)) return '';
  const { hostname, pathname, searchParams } = new URL(address);
  const host = hostname.replace(/^www\./, '');
  if (host === 'youtu.be') return pathname.split('/')[1] ?? '';
  if (host === 'youtube.com' || host.endsWith('.youtube.com')) return searchParams.get('v') ?? '';
  return '';
}

export function watchAddress(id: string): string {
  return `${origins.youtube}/watch?v=${id}`;
}

export interface ExtractTarget {
  url: string;
  youtube: boolean;
}

/** What yt-dlp is given for a song. YouTube Music's songs are videos too, and their plain page works better. */
export function youtubeExtractTarget(address: string, id: string, platform: string): ExtractTarget {
  const fromAddress = youtubeVideoId(address);
  if (platform !== 'youtube' && platform !== 'ytmusic' && !fromAddress) {
    return { url: address, youtube: false };
  }
  const videoId = cleanTrackId(fromAddress || id);
  if (videoId.length >= 6) return { url: watchAddress(videoId), youtube: true };
  return { url: address, youtube: platform === 'youtube' };
}
