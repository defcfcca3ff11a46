/** Where an outside site may go, and what it may ask for. Origins are compared parsed, never by their beginning. */

import { BlockList, isIP } from 'node:net';
import type { WebContents } from 'electron';

/** The main frame stays on the site and opens no window. Inner frames may be other hosts': players live there. */
export function lockToSite(
  contents: WebContents,
  origin: string,
  onRefused: (address: string, isWindow: boolean) => void,
): void {
  const keepOnSite = (event: { url: string; isMainFrame: boolean; preventDefault(): void }) => {
    if (!event.isMainFrame || isOnSite(event.url, origin)) return;
    event.preventDefault();
    onRefused(event.url, false);
  };
  contents.on('will-navigate', keepOnSite);
  contents.on('will-redirect', keepOnSite);
  contents.setWindowOpenHandler(({ url }) => {
    onRefused(url, true);
    return { action: 'deny' };
  });
}

export function isOnSite(address: string, origin: string): boolean {
  if (!URL.canParse(address)) return false;
  const url = new URL(address);
  // A blob's address counts as its maker's origin, but is no page of the site.
  return url.origin === origin && url.protocol !== 'blob:';
}

/** The files of this computer and whatever listens on it, the local server first of all. */
export function reachesThisComputer(address: string): boolean {
  if (!URL.canParse(address)) return true;
  const { protocol, hostname } = new URL(address);
  if (protocol === 'file:') return true;
  const host = hostname.replace(/^\[|\]$|\.$/g, '');
  if (!isIP(host)) return host === 'localhost' || host.endsWith('.localhost');
  const own = new BlockList();
  for (const net of ['127.0.0.0', '0.0.0.0']) own.addSubnet(net, 8);
  own.addSubnet('::', 127, 'ipv6');
  return own.check(host, isIP(host) === 6 ? 'ipv6' : 'ipv4');
}
