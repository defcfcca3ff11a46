/** Without a network the queue passes over the songs that aren't saved on this computer. */

import { api } from '../../shell/api';
import { el } from '../../shell/elements';
import { emit } from '../../shell/events';
import type { QueuedTrack } from '../../shell/records';
import { state } from '../../shell/state';
import { areSaved } from '../saved-songs';
import { taste } from '../taste';

/** More than anybody skips through, and one request. */
const MOST_SONGS = 500;

/** Null while nothing speaks against the network. */
let outOfReach: WeakSet<QueuedTrack> | null = null;

export function isReachReduced(): boolean {
  return outOfReach !== null;
}

/** Blocked ones too. They still play when the listener picks them. */
export function isPassedOver(entry: QueuedTrack): boolean {
  return taste.isBlocked(entry) || Boolean(outOfReach?.has(entry));
}

/** Where a song can't be had. The network may be there and lead nowhere: some Wi-Fis want a login first. */
export async function isNetworkDown(): Promise<boolean> {
  if (!navigator.onLine) return true;
  const answer = await api('GET /api/reachable').catch(() => null);
  return answer?.isReachable === false;
}

/** Looks which songs are saved, until the network is back. The current one comes again in a queue that repeats. */
export async function passOverUnsaved(): Promise<void> {
  const { queue, queueIndex } = state;
  const place = Math.max(0, queueIndex);
  const songs = [...queue.slice(place), ...queue.slice(0, place)];
  const tracks = songs.filter(({ platform }) => platform !== 'local').slice(0, MOST_SONGS);
  const isSaved = await areSaved(tracks).catch(() => []);
  outOfReach = new WeakSet(tracks.filter((_, index) => !isSaved[index]));
}

function reachAll(): void {
  outOfReach = null;
  emit('plovik:network-back');
}

export function setUpReach(): void {
  window.addEventListener('online', reachAll);
  // A login to the Wi-Fi is told by nobody.
  el.nativeAudio.addEventListener('playing', async () => {
    if (outOfReach && !(await isNetworkDown())) reachAll();
  });
}
