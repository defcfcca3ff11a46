import { expect, test } from 'vitest';
import { namesFrom } from './own-names';

test.each([
  ['01 - Artist - Title', 'Artist', 'Title'],
  ['03. Song', 'Unknown artist', 'Song'],
  [' Artist -  Title - Remix ', 'Artist', 'Title - Remix'],
  ['04 Song', 'Unknown artist', 'Song'],
  ['12 - Song', 'Unknown artist', 'Song'],
  ['50 Cent - In Da Club', '50 Cent', 'In Da Club'],
  ['99 Luftballons', 'Unknown artist', '99 Luftballons'],
  ['1979', 'Unknown artist', '1979'],
  ['7 - ', 'Unknown artist', '7 -'],
  ['', 'Unknown artist', 'Untitled'],
])('a file named "%s"', (name, artist, title) => {
  expect(namesFrom(name)).toEqual({ artist, title });
});
