import type { Track } from '../track';

/** Stored songs can lack fields that a song fresh from the catalogue always has. */
export type SongLike = Partial<Track> & { videoId?: string };

let searchPlatform: () => string = () => '';

/** Songs stored without a platform belong to the one that the listener searches on. */
export function followSearchPlatform(read: () => string): void {
  searchPlatform = read;
}

/** The key of a song: decides what counts as the same song, and files everything kept per song. */
export function getTrackCanonicalId(track: SongLike | null | undefined): string {
  return track ? `${platformOf(track)}:${referenceOf(track)}` : '';
}

export function platformOf(track: SongLike): string {
  return track.platform || searchPlatform() || 'yt';
}

/** What tells the song from the others of its platform. */
export function referenceOf(track: SongLike): string {
  return track.id || track.url || track.videoId || describe(track);
}

export function isSameTrack(a: SongLike | null | undefined, b: SongLike | null | undefined): boolean {
  return Boolean(a && b) && getTrackCanonicalId(a) === getTrackCanonicalId(b);
}

function describe(track: SongLike): string {
  const fold = (text: string | undefined) => (text ?? '').trim().toLowerCase();
  return [fold(track.title), fold(track.artist), Math.round(Number(track.duration) || 0)].join('|');
}
