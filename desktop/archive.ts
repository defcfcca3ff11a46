import { existsSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';

/** Like Electron, an executable with this folder beside it opens the application that is packed there. */
const resources = join(dirname(process.execPath), 'resources');
const packed = join(resources, 'app.asar');

export const isPackaged = existsSync(packed);

/** The folder with the application's package.json. Without a packed one, it's the code built beside this. */
export const appFolder = isPackaged
  ? dirname(unpacked(join(packed, 'package.json')))
  : join(__dirname, '..', '..');

if (isPackaged) Object.defineProperty(process, 'resourcesPath', { value: resources });

/**
 * Electron takes an archive for a folder and loads code and pages from inside it. Here it is unpacked first,
 * for as long as this process runs; the answer is the file's place there. Other paths stay as they are.
 */
export function unpacked(path: string): string {
  const [, archive, inside] = /^(.+\.asar)[\\/](.+)$/.exec(path) ?? [];
  if (!archive || !inside) return path;
  // Loaded here because hardly any start needs it.
  const { extractAll } = require('@electron/asar') as typeof import('@electron/asar');
  const folder = mkdtempSync(join(tmpdir(), 'selvo-code-'));
  process.once('exit', () => rmSync(folder, { recursive: true, force: true }));
  extractAll(archive, folder);
  return join(folder, inside);
}
