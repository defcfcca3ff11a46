import { existsSync, mkdirSync } from 'node:fs';

/** With its parents, where it is missing. Windows refuses to make the root of a drive, though it is there. */
export function makeFolder(folder: string): void {
  if (!existsSync(folder)) mkdirSync(folder, { recursive: true });
}

/**
 * For a folder inside the music folder, which may have been renamed or unplugged since the start. Made anew by a write,
 * it would pass for the real one at the next start, and all the music would seem gone.
 */
export function makeSubfolder(folder: string): void {
  if (!existsSync(folder)) mkdirSync(folder);
}
