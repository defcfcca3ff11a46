import { existsSync, mkdirSync } from 'node:fs';

/** With its parents, where it is missing. Windows refuses to make the root of a drive, though it is there. */
export function makeFolder(folder: string): void {
  if (!existsSync(folder)) mkdirSync(folder, { recursive: true });
}
