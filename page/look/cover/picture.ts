/** Loading pictures to look at their pixels. */

import { safeCover } from '../../shell/covers/cover-address';
import { isProxied, proxiedPicture } from '../../shell/covers/proxied-picture';

/**
 * Most picture hosts don't let a page read what it shows. The local server fetches such a picture, keeps it
 * on disk and allows it; pictures of this computer can be read as they are.
 */
function readableAddress(address: string): string {
  if (isProxied(address)) return address;
  return address.startsWith('https:') ? proxiedPicture({ url: address }) : safeCover(address);
}

async function loadImage(address: string): Promise<HTMLImageElement> {
  const image = new Image();
  image.crossOrigin = 'anonymous';
  image.src = address;
  await image.decode();
  return image;
}

/** The whole picture, squeezed into a square: red, green, blue and opacity of each pixel in turn. */
export async function readPixels(address: string, side: number): Promise<Uint8ClampedArray> {
  const image = await loadImage(readableAddress(address));
  const context = new OffscreenCanvas(side, side).getContext('2d', { willReadFrequently: true });
  if (!context) throw new Error('No canvas to read the picture with');
  context.drawImage(image, 0, 0, side, side);
  return context.getImageData(0, 0, side, side).data;
}
