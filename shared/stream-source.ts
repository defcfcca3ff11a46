import type { StreamInfo } from './api';

type Source = Pick<StreamInfo, 'isLocal' | 'streamUrl' | 'isHls' | 'proxyUrl'>;

/**
 * The address an audio element loads. YouTube's media hosts serve an address only to the player client it was
 * resolved for, so those go through this application's server, which asks with that client's headers.
 */
export function pickStreamSrc(stream: Source): string {
  const needsProxy = !stream.isHls && !stream.isLocal && isGoogleVideoUrl(stream.streamUrl);
  return (needsProxy && stream.proxyUrl) || stream.streamUrl;
}

export function isGoogleVideoUrl(address: string): boolean {
  try {
    return /(^|\.)googlevideo\.com$/.test(new URL(address).hostname);
  } catch {
    return false;
  }
}
