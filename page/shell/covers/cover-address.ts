/** Which addresses may be loaded as a picture. Covers are named by services, imports and other devices. */

import { isModestPicture } from '../../../shared/data-pictures';
import { isPublicAddress } from '../../../shared/outside-values';
import { apiBase, tokenUrl } from '../api';
import { isOwnMedia } from './own-media';

const OWN_COVER = /^http:\/\/127\.0\.0\.1:\d+(\/api\/local-(?:cover|thumbnail)\?id=[^&]*)/;

/** The path and query by which the local server knows this cover; empty for any other address. */
export function ownCoverPath(address: string): string {
  return OWN_COVER.exec(address)?.[1] ?? '';
}

/**
 * The address, or nothing where loading it could reach into this computer or its network, or fill its memory. A cover
 * of the local server gets this run's port and token: whatever port it names may be another program's.
 */
export function safeCover(address: unknown): string {
  if (typeof address !== 'string') return '';
  const path = ownCoverPath(address);
  if (path) return tokenUrl(apiBase() + path);
  return [isPublicAddress, isOwnMedia, isModestPicture].some((isSafe) => isSafe(address)) ? address : '';
}
