import { realpathSync } from 'node:fs';
import { mkdir, mkdtemp, rmdir } from 'node:fs/promises';
import { basename, dirname, isAbsolute, join, relative, resolve } from 'node:path';
import type { FolderChangeResult } from '../../shared/bridge/records';
import { FolderMove } from './move-folder';
import { dataDir, dataDirOfEnvironment, setDataDir, setDownloadDir } from './platform';

/** What a page asks for. It is granted only for the folder just picked in the host's own dialog. */
export interface FolderChange {
  dir: string;
  picked: string | null;
}

export async function changeDataDir(
  change: FolderChange & { move: boolean },
  current = dataDir(),
): Promise<FolderChangeResult> {
  const refusal = refuseUnpicked(change);
  if (refusal) return refusal;
  const target = resolve(change.dir);
  // Programs are run from the data folder; they must not come from another machine.
  if (/^(\\\\|\/\/)/.test(target)) return refuse('Choose a folder on this computer');

  const realTarget = realPath(target);
  const realCurrent = realPath(current);
  if (realTarget === realCurrent) return { ok: true, dir: target, moved: false };
  if (contains(realTarget, realCurrent) || contains(realCurrent, realTarget)) {
    return refuse('Choose a folder outside the current music folder');
  }
  if (!(await isWritable(target))) return refuse('That folder is not writable');

  const move = change.move ? new FolderMove(current, target) : null;
  try {
    await move?.copyDirContents();
  } catch (error) {
    return refuse(`Could not move files: ${error instanceof Error ? error.message : error}`);
  }
  setDataDir(target);
  // While the environment names the folder, the next start still uses it: it must keep everything.
  if (!dataDirOfEnvironment()) await move?.removeDirContents().catch(() => {});
  return { ok: true, dir: target, moved: change.move };
}

export async function changeDownloadDir(change: FolderChange): Promise<FolderChangeResult> {
  const refusal = refuseUnpicked(change);
  if (refusal) return refusal;
  const target = resolve(change.dir);
  if (!(await isWritable(target))) return refuse('That folder is not writable');
  setDownloadDir(target);
  return { ok: true, dir: target };
}

function refuseUnpicked({ dir, picked }: FolderChange): FolderChangeResult | null {
  if (!dir) return refuse('No folder selected');
  if (!picked || resolve(picked) !== resolve(dir)) return refuse('Pick the folder with the folder button');
  return null;
}

function refuse(error: string): FolderChangeResult {
  return { ok: false, error };
}

/** Where the path really leads, so that a link to a folder counts as that folder. */
function realPath(path: string): string {
  try {
    return realpathSync.native(path);
  } catch {
    const parent = dirname(path);
    return parent === path ? path : join(realPath(parent), basename(path));
  }
}

function contains(folder: string, other: string): boolean {
  const way = relative(folder, other);
  return !way.startsWith('..') && !isAbsolute(way);
}

async function isWritable(dir: string): Promise<boolean> {
  try {
    await mkdir(dir, { recursive: true });
    await rmdir(await mkdtemp(join(dir, '.selvo-')));
    return true;
  } catch {
    return false;
  }
}
