/** ffmpeg attaches no pictures to Ogg files. There a cover is a tag, which holds FLAC's picture block as text. */

import { readFile, writeFile } from 'node:fs/promises';
import path from 'node:path';

const FRONT_COVER = 3;

/** Gives a file of tags for ffmpeg: a picture is too long for a command line. */
export async function writeCoverTag(jpegFile: string, folder: string): Promise<string> {
  const block = Buffer.concat([
    number(FRONT_COVER),
    counted(Buffer.from('image/jpeg')),
    // No description; width, height, depth and palette may be left for the reader to find.
    ...[0, 0, 0, 0, 0].map(number),
    counted(await readFile(jpegFile)),
  ]);
  const file = path.join(folder, 'cover.ffmeta');
  const text = block.toString('base64').replaceAll('=', '\\=');
  await writeFile(file, `;FFMETADATA1\nMETADATA_BLOCK_PICTURE=${text}\n`);
  return file;
}

function number(value: number): Buffer {
  const bytes = Buffer.alloc(4);
  bytes.writeUInt32BE(value);
  return bytes;
}

function counted(bytes: Buffer): Buffer {
  return Buffer.concat([number(bytes.length), bytes]);
}
