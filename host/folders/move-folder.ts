import { createHash } from 'node:crypto';
import { copyFileSync, createReadStream, existsSync, renameSync } from 'node:fs';
import { copyFile, mkdir, readdir, rename, rm, rmdir, stat, unlink } from 'node:fs/promises';
import { dirname, extname, join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { readJsonObject, writeJsonFile } from './json-file';
import { type List, type Merge, merges } from './merge-lists';

/**
 * What the application itself keeps in the data folder; everything else there belongs to the listener. The lists
 * come after the files that they name.
 */
const PLOVIK_DATA_ENTRIES = [
  'tracks',
  'custom-lyrics',
  'lyrics',
  'thumbnails',
  'library',
  'bin',
  'plugins',
  'logs',
  'metadata.json',
  'library.json',
  'startup.json',
  'spotify-auth.enc',
  'lastfm-auth.enc',
  '.ploviktutorial',
];

/** On Windows and macOS it lies in the default data folder, where the next start looks for it. */
const neverMoved = 'config.json';

/**
 * Takes the application's files into another folder, where it may have been before: what the listener made there
 * stays, and the lists of both are joined. Of a song's cached copy, picture or fetched lyrics, ours replaces
 * theirs. Files are named by their path within the folder.
 */
export class FolderMove {
  /** Every copied file, with what it was like when it was copied. */
  private readonly copied = new Map<string, string>();
  /** Our imported songs whose names another song had taken, with their names in the new place. */
  private readonly renamed = new Map<string, string>();
  /** The lists that the new place had. */
  private readonly found = new Map<string, List>();

  constructor(
    private readonly source: string,
    private readonly target: string,
  ) {}

  /** Links stay where they are. */
  async copyDirContents(): Promise<void> {
    for (const name of await this.ownFiles()) {
      try {
        await this.copy(name);
      } catch (error) {
        // A draft that the application has finished meanwhile: the clean-up takes it along under its new name.
        if (existsSync(join(this.source, name))) throw error;
      }
    }
  }

  /**
   * Deletes what was copied. The application goes on writing during a move, so a file that changed since its copy
   * is copied again first; what can't be copied or deleted stays.
   */
  async removeDirContents(): Promise<void> {
    for (const name of await this.ownFiles()) {
      const file = join(this.source, name);
      try {
        while (this.copied.get(name) !== (await fileState(file))) await this.copy(name);
        await unlink(file);
      } catch {
        // The rest can still go.
      }
    }
    for (const entry of PLOVIK_DATA_ENTRIES) await removeEmptyFolders(join(this.source, entry));
  }

  private async ownFiles(): Promise<string[]> {
    const there = await readdir(this.source, { withFileTypes: true });
    const own = PLOVIK_DATA_ENTRIES.flatMap((name) => there.find((entry) => entry.name === name) ?? []);
    const files = own.map((entry) => {
      if (entry.isDirectory()) return filesBelow(this.source, entry.name);
      return entry.isFile() ? [entry.name] : [];
    });
    return (await Promise.all(files)).flat();
  }

  private async copy(name: string): Promise<void> {
    const from = join(this.source, name);
    const state = await fileState(from);
    const merge = merges[name];
    if (merge) this.join(name, merge);
    else await copyWhole(from, join(this.target, await this.placeFor(name)));
    this.copied.set(name, state);
  }

  /** Always from what the new place had at first, so that a song deleted since doesn't come back. */
  private join(name: string, merge: Merge): void {
    const to = join(this.target, name);
    const ours = readJsonObject(join(this.source, name));
    if (!ours) {
      copyFileSync(join(this.source, name), asideName(to, 'broken'));
      return;
    }
    let theirs = this.found.get(name) ?? readJsonObject(to);
    if (!theirs && existsSync(to)) renameSync(to, asideName(to, 'broken'));
    theirs ??= {};
    this.found.set(name, theirs);
    writeJsonFile(to, merge(ours, theirs, this.renamed), 2);
  }

  /** What the listener made gives way to nothing: another file of that name keeps its place, or its contents. */
  private async placeFor(name: string): Promise<string> {
    const [folder = '', file = ''] = name.split('/');
    const to = join(this.target, name);
    const isMade = ['library', 'custom-lyrics', 'plugins'].includes(folder);
    const known = this.renamed.get(file);
    if (known) return `${folder}/${known}`;
    if (!isMade || this.copied.has(name) || !existsSync(to)) return name;
    const hash = await contentHash(join(this.source, name));
    if ((await contentHash(to)) === hash) return name;
    if (folder === 'library') {
      const free = `local_${hash.slice(0, 12)}${extname(file)}`;
      this.renamed.set(file, free);
      return `${folder}/${free}`;
    }
    await rename(to, asideName(to, 'replaced'));
    return name;
  }
}

/** Through a name of its own: a copy that was cut off must not count as the song. */
async function copyWhole(from: string, to: string): Promise<void> {
  const draft = `${to}.part`;
  await mkdir(dirname(to), { recursive: true });
  try {
    await copyFile(from, draft);
    await rename(draft, to);
  } catch (error) {
    await rm(draft, { force: true });
    throw error;
  }
}

async function filesBelow(root: string, folder: string): Promise<string[]> {
  const entries = await readdir(join(root, folder), { withFileTypes: true });
  const files = entries.map((entry) => {
    const name = `${folder}/${entry.name}`;
    if (entry.isDirectory()) return filesBelow(root, name);
    return entry.isFile() && entry.name !== neverMoved ? [name] : [];
  });
  return (await Promise.all(files)).flat();
}

async function removeEmptyFolders(folder: string): Promise<void> {
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
  for (const entry of entries) if (entry.isDirectory()) await removeEmptyFolders(join(folder, entry.name));
  await rmdir(folder).catch(() => {});
}

function asideName(file: string, why: 'broken' | 'replaced'): string {
  return `${file}.${why}-${Date.now()}`;
}

async function contentHash(file: string): Promise<string> {
  const hash = createHash('sha1');
  await pipeline(createReadStream(file), hash);
  return hash.digest('hex');
}

async function fileState(path: string): Promise<string> {
  const { size, mtimeMs } = await stat(path);
  return `${size} ${mtimeMs}`;
}
