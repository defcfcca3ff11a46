/** Wires the dialogs that bring playlists and liked songs over from other services. */

import { setUpAppleImport } from './apple/apple-dialog';
import { setUpLinkImport } from './links/link-dialog';
import { setUpSpotifyImport } from './spotify/spotify-dialog';

export function setUpListImports(): void {
  setUpSpotifyImport();
  setUpAppleImport();
  setUpLinkImport();
}
