import { open, readdir, stat } from 'node:fs/promises';
import { basename, join, parse } from 'node:path';
import { type LibraryItem, libraryIndex } from '../../server/local/library-index';
import { contentHash, idOfFile, idOfHash } from '../../server/local/own-ids';
import { extensionOf } from '../../shared/audio-file-check';

const PIECE_BYTES = 64 * 1024;

/**
 * The copies in the library folder. Each has its name from the name and the size of the file that it is of; where another
 * song has that name already, from the contents.
 */
export class OwnCopies {
  private readonly bySize = new Map<number, Set<string>>();

  private constructor(private readonly folder: string) {}

  static async in(folder: string): Promise<OwnCopies> {
    const copies = new OwnCopies(folder);
    const files = await readdir(folder).catch(() => []);
    const note = async (file: string) => copies.add(file, (await stat(join(folder, file))).size);
    await Promise.all(files.map((file) => note(file).catch(() => {})));
    return copies;
  }

  add(file: string, size: number): void {
    const others = this.bySize.get(size);
    if (others) others.add(file);
    else this.bySize.set(size, new Set([file]));
  }

  /** The copy that there is of a file, or else the name for a new one. `glance` spares reading both of them whole. */
  async copyOf(source: string, size: number, look: 'whole' | 'glance' = 'whole'): Promise<string> {
    const id = idOfFile(basename(source), size);
    const ext = extensionOf(source);
    const usual = `${id}.${ext}`;
    const there = this.bySize.get(size);
    // After a move of the music folder a song can have another file than its id says.
    const isTaken = (libraryIndex.get(id)?.file ?? usual) !== usual;
    if (!there && !isTaken) return usual;
    if (there?.has(usual) && (await this.isCopy(usual, source, size, look))) return usual;
    const other = `${idOfHash(await contentHash(source))}.${ext}`;
    return isTaken || there?.has(usual) || there?.has(other) ? other : usual;
  }

  private async isCopy(
    file: string,
    source: string,
    size: number,
    look: 'whole' | 'glance',
  ): Promise<boolean> {
    const both = [join(this.folder, file), source];
    const [copy, original] = await Promise.all(both.map((path) => glanceAt(path, size)));
    if (!original || !copy?.equals(original)) return false;
    if (look === 'glance') return true;
    const [hash, wanted] = await Promise.all(both.map(contentHash));
    return hash === wanted;
  }
}

/** The song that plays from a copy. */
export function songOf(file: string): LibraryItem | undefined {
  const likely = libraryIndex.get(parse(file).name);
  return likely?.file === file ? likely : [...libraryIndex.values()].find((song) => song.file === file);
}

/** The tags, and sound from the middle: many songs begin with the same silence. */
async function glanceAt(path: string, size: number): Promise<Buffer> {
  const file = await open(path);
  try {
    const pieces = [0, Math.floor(size / 2)].map(async (from) => {
      const { buffer, bytesRead } = await file.read(Buffer.alloc(PIECE_BYTES), 0, PIECE_BYTES, from);
      return buffer.subarray(0, bytesRead);
    });
    return Buffer.concat(await Promise.all(pieces));
  } finally {
    await file.close();
  }
}
