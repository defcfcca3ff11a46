/** For a frame that isn't there, YouTube sends a small grey picture with its "not found", and the engine shows it. */

const FRAME = /\.ytimg\.com\/vi(?:_webp)?\/([\w-]{11})\/(\w+)\./;
/** Every video has these until it is gone, and then it has none at all. */
const CERTAIN = ['hqdefault', 'mqdefault'];
/** As small as the grey one. */
const SMALL = ['default', '1', '2', '3'];

const goneVideos = new Set<string>();

type Loaded = Pick<HTMLImageElement, 'src' | 'naturalWidth' | 'naturalHeight'>;

/** Of a video that is gone it is the grey one, and no size tells. */
export function isSmallFrame(address: string): boolean {
  return SMALL.includes(FRAME.exec(address)?.[2] ?? '');
}

export function isMissingFrame({ src, naturalWidth, naturalHeight }: Loaded): boolean {
  if (naturalWidth !== 120 || naturalHeight !== 90) return false;
  const [, video = '', size = ''] = FRAME.exec(src) ?? [];
  if (CERTAIN.includes(size)) goneVideos.add(video);
  return goneVideos.has(video) || (video !== '' && !SMALL.includes(size));
}
