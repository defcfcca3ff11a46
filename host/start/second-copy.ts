import { basename, win32 } from 'node:path';
import { isRecord } from '../../shared/outside-values';
import { isReleaseVersion, newer } from '../../shared/version';
import { linkIn } from './links';

/** What a copy tells about itself when it asks to be the only one. */
export interface CopyData extends Record<string, unknown> {
  version: string;
  exe: string;
  /** The file of an AppImage, whose executable lies in a mount that vanishes with its process. */
  appImage: string;
  /** The file of the portable program, whose executable is deleted once it ends. */
  portable: string;
}

export interface Program {
  version: string;
  file: string;
  args: string[];
}

/**
 * The program to start in place of the running copy, when the second copy is newer. A link that the
 * second copy was started with goes along, so that the click isn't lost.
 */
export function newerProgram(data: unknown, argv: string[], running: string): Program | null {
  if (!isRecord(data)) return null;
  const { version, exe, appImage, portable } = data;
  if (!isReleaseVersion(version) || !newer(version, running)) return null;
  if (typeof exe !== 'string' || !/^selvo(\.exe)?$/i.test(fileName(exe))) return null;
  const packed = [appImage, portable].find((file) => /\.(?:appimage|exe)$/i.test(String(file)));
  const link = linkIn(argv);
  return { version, file: typeof packed === 'string' ? packed : exe, args: link ? [link] : [] };
}

function fileName(path: string): string {
  return path.includes('\\') ? win32.basename(path) : basename(path);
}
