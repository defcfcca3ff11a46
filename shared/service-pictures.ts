/**
 * Which pictures the services draw themselves, in a size that their address names. Anybody can upload to them as well,
 * so an address that leads to the picture as it was uploaded is a stranger's, whatever its host.
 */

/** Up to 2999 pixels a side. */
const SIDE = '(?:[12]\\d{3}|[1-9]\\d{0,2})';

const DRAWN = [
  // YouTube's frames
  String.raw`(?:i\d?\.ytimg|img\.youtube)\.com/vi(?:_\w+)?/[\w-]+/\w+\.\w+`,
  // Google's covers and portraits. Of two sizes the later would count, and "d" stands for the upload itself.
  String.raw`\w+\.(?:googleusercontent|ggpht)\.com/[\w/-]+=(?:w${SIDE}(?:-c)?-h|s)${SIDE}(?:-(?![dhsw]\d*(?:-|$))\w+)*`,
  // Apple
  String.raw`[\w-]+\.mzstatic\.com/image/(?:[^?#]+/)?${SIDE}x${SIDE}[a-z]*(?:-\d+)?\.\w+`,
  // SoundCloud
  String.raw`\w+\.sndcdn\.com/[\w-]+-(?:t${SIDE}x${SIDE}|large|crop|small|badge)\.\w+`,
  // Deezer
  String.raw`[\w-]+\.dzcdn\.net/images/[^?#]+/${SIDE}x${SIDE}(?:-[\d-]+)?\.\w+`,
].map((address) => new RegExp(`^https://${address}(?:\\?[^#]*)?$`));

export function isServicePicture(address: string): boolean {
  return DRAWN.some((drawn) => drawn.test(address));
}
