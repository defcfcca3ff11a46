// @vitest-environment happy-dom

import { expect, test, vi } from 'vitest';
import { retryPictures, watchImages } from './image-fallbacks';

test('a picture that failed is grey until it has rested', () => {
  vi.useFakeTimers();
  watchImages();
  const image = new Image();
  image.dataset.onerror = 'grey';
  image.src = 'https://covers.example/mix.jpg';
  document.body.replaceChildren(image);
  image.dispatchEvent(new Event('error'));
  retryPictures();
  expect(image.src).toMatch(/^data:/);
  vi.advanceTimersByTime(400_000);
  retryPictures();
  expect(image.src).toBe('https://covers.example/mix.jpg');
  vi.useRealTimers();
});
