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

export function isProxied(address: string): boolean {
  return address.startsWith(apiUrl('/api/image-proxy'));
}
