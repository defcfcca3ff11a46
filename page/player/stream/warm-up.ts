/** Has the server find the next songs' streams while one plays, so that they start without a wait. */

import { api } from '../../shell/api';
import { on } from '../../shell/events';
import type { QueuedTrack } from '../../shell/records';
import { state } from '../../shell/state';
import { upcomingTracks } from '../queue/upcoming';
import { lookupByQuery, needsLookup, nextPrefetchDue } from './lookup';
import { adopt } from './stream';

const WARM_AHEAD = 3;
/** Keeps the requests in queue order on their way to the server. */
const STAGGER_MS = 300;

let warmToken = -1;
/** Entries asked for during the current song. */
let warmed = new WeakSet<QueuedTrack>();

/** Once per song, as soon as it looks as if it will be played on to the next. */
export function prefetchWhenDue(position: number, duration: number): void {
  if (!state.isPlaying || state.nextTrackPrefetched || !nextPrefetchDue(position, duration)) return;
  state.nextTrackPrefetched = true;
  void prefetchNextQueueTrack();
}

async function prefetchNextQueueTrack(): Promise<void> {
  const next = upcomingTracks(1)[0];
  if (!next || next.platform === 'local') return;
  const token = state.loadToken;
  if (!(await lookedUp(next)) || token !== state.loadToken) return;
  // The queue can have changed during the search.
  const nextNow = upcomingTracks(1)[0];
  if (nextNow === next) prefetch(next, true);
  else void prefetchNextQueueTrack();
}

export function warmUpcoming(): void {
  if (!state.isPlaying || state.trackLoading || !state.currentTrack) return;
  const token = state.loadToken;
  if (token !== warmToken) {
    warmToken = token;
    warmed = new WeakSet();
  }
  upcomingTracks(WARM_AHEAD).forEach((track, ahead) => {
    if (track.platform === 'local' || warmed.has(track) || !(track.url || track.searchQuery)) return;
    warmed.add(track);
    setTimeout(async () => {
      if (token !== state.loadToken) return;
      if ((await lookedUp(track)) && token === state.loadToken) prefetch(track, ahead === 0);
    }, ahead * STAGGER_MS);
  });
}

/** Makes a song known by name playable in place; false where that can't be done. */
export async function lookedUp(track: QueuedTrack): Promise<boolean> {
  if (track.platform === 'local') return false;
  if (!needsLookup(track)) return true;
  if (!track.searchQuery) return false;
  const found = await lookupByQuery(track).catch(() => null);
  if (found) adopt(track, found);
  return found !== null;
}

function prefetch(track: QueuedTrack, isNext: boolean): void {
  const { url, id, title, artist, thumbnail } = track;
  const query = {
    url: url ?? '',
    id: id ?? '',
    platform: track.platform || state.platform,
    title: title ?? '',
    artist: artist ?? '',
    duration: track.duration || 0,
    thumbnail: thumbnail ?? '',
    next: isNext ? ('1' as const) : undefined,
  };
  // Without it the song is looked up when it starts.
  void api('GET /api/prefetch', { query }).catch(() => {});
}

export function setUpWarmUp(): void {
  on('plovik:queue', warmUpcoming);
}
