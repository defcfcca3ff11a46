import { origins } from '../outside/origins';

const CHANNEL_ID = /^UC[A-Za-z0-9_-]{22}$/;

/** The channel id as it came, or nothing when it has not the form of one. */
export function channelId(value: unknown): string | undefined {
  return typeof value === 'string' && CHANNEL_ID.test(value) ? value : undefined;
}

/** YouTube's standard still of a video, for songs whose row brings no cover. */
export function stillAddress(videoId: string): string {
  return `${origins.youtubePictures}/vi/${videoId}/hqdefault.jpg`;
}
