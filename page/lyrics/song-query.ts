import type { Track } from '../../shared/track';
import { el } from '../shell/elements';

export interface SongName {
  title: string;
  artist: string;
}

/** Lyrics belong to these two, whichever upload of the song plays. */
export function songName({ title, artist }: Pick<Track, 'title' | 'artist'>): SongName {
  return { title: title || '', artist: artist || '' };
}

/** The playing song as the lyrics routes are asked for it. Its length tells recordings apart, where it is known. */
export function songQuery(track: Track): SongName & { duration?: number } {
  const duration = Math.round(track.duration || el.nativeAudio.duration);
  return Number.isFinite(duration) && duration > 0 ? { ...songName(track), duration } : songName(track);
}
