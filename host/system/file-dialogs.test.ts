import { expect, test, vi } from 'vitest';
import { suggestedName } from './file-dialogs';

vi.mock('electron', () => ({}));

test.each([
  ['Ada’s playlists', 'Ada’s playlists.json'],
  ['Backup.JSON', 'Backup.JSON'],
  ['../../.profile', 'profile.json'],
  ['a:b*c?\n', 'a_b_c__.json'],
  ['...', 'fallback.json'],
  [undefined, 'fallback.json'],
])('a text named %j is offered as %j', (given, offered) => {
  expect(suggestedName(given, 'fallback.json')).toBe(offered);
});
