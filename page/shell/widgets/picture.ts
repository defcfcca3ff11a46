import { safeCover } from '../covers/cover-address';

/** A picture that is loaded when it comes in sight. One that fails turns grey, or leaves its place empty. */
export function picture(address: string, onError: 'grey' | 'hide' = 'grey'): HTMLImageElement {
  const image = new Image();
  image.alt = '';
  image.loading = 'lazy';
  image.decoding = 'async';
  image.dataset.onerror = onError;
  image.src = safeCover(address);
  return image;
}
