// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { showArtistName } from './show-name';

test.each([
  ['Velvet Kiosk - Topic', 'Velvet Kiosk', true],
  ['Unknown Artist', 'Unknown artist', false],
  [undefined, 'Unknown artist', false],
])('a song by "%s" shows "%s"', (artist, shown, isName) => {
  const element = document.createElement('p');
  showArtistName(element, artist, 'Unknown artist');
  expect([element.textContent, element.hasAttribute('data-no-i18n')]).toEqual([shown, isName]);
});
