/** Pictures that lie in their own address, as old backups hold them. A small one can decode into gigabytes. */

const MOST_CHARS = 300_000;
/** As large as any service's covers; 36 MB once decoded. */
const MOST_PIXELS = 9_000_000;

const PNG = 0x89504e47;
const RIFF = 0x52494646;
const JPEG = 0xffd8;

/** Whether the picture can be measured without decoding it, and is no larger than a cover. */
export function isModestPicture(address: string): boolean {
  const head = /^data:image\/[\w.+-]+;base64,/i.exec(address)?.[0];
  if (!head || address.length >= MOST_CHARS) return false;
  try {
    return isCoverSized(Uint8Array.from(atob(address.slice(head.length)), (byte) => byte.charCodeAt(0)));
  } catch {
    // No base64.
    return false;
  }
}

/** The same for a picture's own bytes, however many there are. */
export function isCoverSized({ buffer, byteOffset, byteLength }: Uint8Array): boolean {
  try {
    return pixelsOf(new DataView(buffer, byteOffset, byteLength)) <= MOST_PIXELS;
  } catch {
    // It ends before it has told its size.
    return false;
  }
}

/** Endless for what isn't known. A GIF's pictures may be larger than the size that it tells. */
function pixelsOf(file: DataView): number {
  if (file.getUint32(0) === PNG) return file.getUint32(16) * file.getUint32(20);
  if (file.getUint32(0) === RIFF) return pixelsOfWebp(file);
  return file.getUint16(0) === JPEG ? pixelsOfJpeg(file) : Number.POSITIVE_INFINITY;
}

function pixelsOfWebp(file: DataView): number {
  const kind = String.fromCharCode(...new Uint8Array(file.buffer, file.byteOffset + 12, 4));
  if (kind === 'VP8 ') return (file.getUint16(26, true) & 0x3fff) * (file.getUint16(28, true) & 0x3fff);
  if (kind === 'VP8L') {
    const sides = file.getUint32(21, true);
    return ((sides & 0x3fff) + 1) * (((sides >> 14) & 0x3fff) + 1);
  }
  if (kind !== 'VP8X') return Number.POSITIVE_INFINITY;
  return ((file.getUint32(24, true) & 0xffffff) + 1) * ((file.getUint32(26, true) >>> 8) + 1);
}

/** The size stands in the first frame's head, behind however many notes about the picture. */
function pixelsOfJpeg(file: DataView): number {
  for (let at = 2; ; at += 2 + file.getUint16(at + 2)) {
    const mark = file.getUint16(at);
    if (mark < 0xffc0 || mark === 0xffff) return Number.POSITIVE_INFINITY;
    const isFrame = mark <= 0xffcf && ![0xffc4, 0xffc8, 0xffcc].includes(mark);
    if (isFrame) return file.getUint16(at + 5) * file.getUint16(at + 7);
  }
}
