/** What the rest of the page asks of linking. Nothing here loads a library or reaches the broker. */

import { emit } from '../../shell/events';
import { readGroup } from './group';

const running = new AbortController();
let connected: readonly string[] = [];

/** Whatever talks to another device ends with this. */
export function untilStopped(): AbortSignal {
  return running.signal;
}

/** Ends a linking under way and closes all connections, until the page is loaded anew. The links stay. */
export function stopLinks(): void {
  running.abort();
}

export function setConnected(devices: readonly string[]): void {
  connected = devices;
  emit('plovik:links');
}

export interface LinkStatus {
  /** This profile's address at the broker, while it is linked. */
  group: string | null;
  members: { id: string; name: string; seen: number }[];
  /** The ids of the members that can be reached right now. */
  connected: readonly string[];
}

export function linkStatus(): LinkStatus {
  const group = readGroup();
  const members = (group?.members ?? []).map(({ id, name, seen }) => ({ id, name, seen }));
  return { group: group?.address ?? null, members, connected };
}
