/** What the rest of the page asks of linking. Nothing here loads a library or reaches the broker. */

import { emit } from '../../shell/events';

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

export function isConnected(device: string): boolean {
  return connected.includes(device);
}
