/** The import dialogs, each wired when it is first opened. */

import { wireAppleImport } from './apple/apple-dialog';
import type { ImportDialog } from './dialog/import-dialog';
import { type LinkPlatform, wireLinkImport } from './links/link-dialog';
import { wireSpotifyImport } from './spotify/spotify-dialog';

export type ImportService = 'spotify' | 'apple' | LinkPlatform;

let spotify: ImportDialog | undefined;
let apple: ImportDialog | undefined;
let openForLink: ((platform: LinkPlatform) => void) | undefined;

export function openDialogOf(service: ImportService): void {
  if (service === 'spotify') {
    spotify ??= wireSpotifyImport();
    spotify.open();
  } else if (service === 'apple') {
    apple ??= wireAppleImport();
    apple.open();
  } else {
    openForLink ??= wireLinkImport();
    openForLink(service);
  }
}
