import { readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { attempt } from '../system/attempt';

/** The installer, a program of its own, leaves its path here. */
const noteFile = () => join(tmpdir(), 'selvo-zone.txt');

/**
 * Tells the maker's server that an install guide has done its work. Windows keeps the address that a program
 * was downloaded from, and the guide's download link carries its code. Nothing but the code is sent.
 */
export function confirmInstall(server: string): void {
  const code = readCode();
  if (!code || !server) return;
  fetch(`${server}/api/tuto/${code}`, {
    method: 'PUT',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify({ done: true }),
  }).catch(() => {
    // The guide then goes on asking.
  });
}

/** The guide's code, from the download record of the installer or of the portable program. */
function readCode(): string | null {
  if (process.platform !== 'win32') return null;
  const installer = attempt(() => installerIn(readFileSync(noteFile())), null);
  const portable = process.env.PORTABLE_EXECUTABLE_FILE;
  const code = [installer, portable]
    .filter((program) => program)
    .map((program) => attempt(() => codeIn(readFileSync(`${program}:Zone.Identifier`, 'utf8')), null))
    .find((found) => found);
  attempt(() => rmSync(noteFile(), { force: true }), null);
  return code ?? null;
}

/** The code in a download record: six digits, in the address of the file or of the page that linked to it. */
export function codeIn(record: string): string | null {
  return /^(?:HostUrl|ReferrerUrl)=\S+[?&]tuto=(\d{6})(?:&|\s|$)/m.exec(record)?.[1] ?? null;
}

/** The installer's path in its note, which it may have written in either encoding. */
export function installerIn(note: Buffer): string | null {
  const isWide = note[0] === 0xff && note[1] === 0xfe;
  const path = note
    .toString(isWide ? 'utf16le' : 'utf8')
    .replace(/^\uFEFF/, '')
    .trim();
  return /^[a-z]:\\[^:*?"<>|]+\.exe$/i.test(path) ? path : null;
}
