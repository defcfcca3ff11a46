// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { hideArtwork, LONGEST_OLD_MS, swapArtwork } from './artwork';

test('a picture that stands in for a dead cover stays while its song is shown again, and leaves for the next song', () => {
  vi.useFakeTimers();
  const image = new Image();
  const note = document.createElement('i');
  hideArtwork(image);
  const load = (address: string) => {
    image.src = address;
    image.dispatchEvent(new Event('load'));
  };
  const isThereLater = () => {
    vi.advanceTimersByTime(LONGEST_OLD_MS);
    return [image, note].map((element) => !element.classList.contains('hidden'));
  };

  for (const _ of ['first', 'again']) {
    swapArtwork(image, note, 'https://covers.test/dead.jpg', 'one');
    load('https://covers.test/stand-in.jpg');
    note.classList.add('hidden');
    expect(isThereLater()).toEqual([true, false]);
  }
  swapArtwork(image, note, 'https://covers.test/late.jpg', 'two');
  expect(isThereLater()).toEqual([false, true]);
  load('https://covers.test/late.jpg');
  expect(isThereLater()).toEqual([true, false]);
});
