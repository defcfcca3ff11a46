/** A page package: the length of its header, the header, then the contents of all files, end to end. */

import { isRecord } from '../../shell/base';

export interface PackedFile {
  path: string;
  bytes: Uint8Array<ArrayBuffer>;
}

const START_FILE = 'index.html';

/** The pages in a package. Throws when anything about it is wrong, so that no part of it is ever used. */
export async function unpackPages(packed: Uint8Array<ArrayBuffer>, version: string): Promise<PackedFile[]> {
  const stream = new Blob([packed]).stream().pipeThrough(new DecompressionStream('gzip'));
  const data = await new Response(stream).arrayBuffer();
  const headerLength = new DataView(data).getUint32(0);
  const header: unknown = JSON.parse(new TextDecoder().decode(new Uint8Array(data, 4, headerLength)));
  if (!isRecord(header) || header.version !== version || !Array.isArray(header.files)) {
    throw new Error('The package is for another version');
  }
  let at = 4 + headerLength;
  const files = header.files.map((entry: unknown): PackedFile => {
    if (!isRecord(entry) || !isSafePath(entry.p) || !isLength(entry.n)) {
      throw new Error('The package holds a bad file');
    }
    // Throws when the file runs past the end.
    const bytes = new Uint8Array(data, at, entry.n);
    at += entry.n;
    return { path: entry.p, bytes };
  });
  if (at !== data.byteLength || !files.some(({ path }) => path === START_FILE)) {
    throw new Error('The package is not complete');
  }
  return files;
}

/** Whether the path stays inside the folder that it is written to. */
function isSafePath(path: unknown): path is string {
  return (
    typeof path === 'string' &&
    path.split('/').every((part) => /^[\w.@ -]+$/.test(part) && part !== '.' && part !== '..')
  );
}

function isLength(value: unknown): value is number {
  return Number.isInteger(value) && Number(value) >= 0;
}
