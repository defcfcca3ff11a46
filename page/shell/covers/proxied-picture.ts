import { apiUrl, tokenUrl } from '../api';

interface Wanted {
  url: string;
  /** Name the song whose cover may stand in for a picture that is gone. */
  artist?: string;
  title?: string;
}

/** When the network last came back. The server leaves a host alone that failed, but not for what was before. */
let onlineSince = 0;

export function noteOnline(): void {
  onlineSince = Date.now();
}

/** The picture through the local server, which keeps it, and lets the page read it. */
export function proxiedPicture(wanted: Wanted): string {
  return tokenUrl(apiUrl('/api/image-proxy', { ...wanted, ...(onlineSince && { since: onlineSince }) }));
}

/**
 * The picture's own address, where this is the one by which the local server brings it. Whoever keeps or tells an
 * address takes this: the server's has this run's port and token.
 */
export function originalAddress(address: string): string {
  const query = /^http:\/\/127\.0\.0\.1:\d+\/api\/image-proxy(\?.*)/.exec(address)?.[1];
  if (!query) return address;
  const asked = new URLSearchParams(query);
  // With a title, another picture may have come.
  return asked.has('title') ? address : (asked.get('url') ?? address);
}

export function isProxied(address: string): boolean {
  return address.startsWith(apiUrl('/api/image-proxy'));
}
