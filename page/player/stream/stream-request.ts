/** Asks the server what an audio element can play for a song. */

import type { ApiAnswer, StreamInfo } from '../../../shared/api';
import type { Track } from '../../../shared/track';
import { api } from '../../shell/api';
import { state } from '../../shell/state';
import { needsLookup } from './lookup';

interface Request {
  /** Not from what the server remembers. */
  fresh?: boolean;
  /** The song isn't wanted yet: the one that starts keeps its right of way. */
  isAhead?: boolean;
  signal?: AbortSignal;
}

const GOOD_FOR_MS = 5000;

/** Of the song that was pressed last. */
let prepared: { track: Track; answer: StreamInfo; at: number } | null = null;
let pressed: Track | null = null;

export function requestStream(
  track: Track,
  { fresh = false, isAhead = false, signal }: Request,
): Promise<ApiAnswer<'GET /api/stream-info'>> {
  return api('GET /api/stream-info', {
    query: {
      url: track.url ?? '',
      id: track.id ?? '',
      fresh: fresh ? '1' : undefined,
      next: isAhead ? '1' : undefined,
      platform: track.platform || state.platform,
      title: track.title ?? '',
      artist: track.artist ?? '',
      duration: track.duration || 0,
      thumbnail: track.thumbnail ?? '',
    },
    signal: signal ?? null,
  });
}

/** A song under a pressed button is about to be played: its stream can be there before the button is let go. */
export function prepareStream(track: Track): void {
  pressed = track;
  if (track.platform === 'local' || needsLookup(track)) return;
  const keep = (answer: ApiAnswer<'GET /api/stream-info'>) => {
    if (pressed === track && answer?.success) prepared = { track, answer, at: performance.now() };
  };
  // Without it the song is looked up when it starts.
  requestStream(track, { isAhead: true }).then(keep, () => {});
}

/** What was prepared for the song that starts now, once. */
export function takePreparedStream(track: Track): StreamInfo | null {
  const found = prepared;
  prepared = null;
  pressed = null;
  return found?.track === track && performance.now() - found.at < GOOD_FOR_MS ? found.answer : null;
}
