import { expect, test, vi } from 'vitest';
import { isSignInPage } from './system-channels';

vi.mock('electron', () => ({}));

test.each([
  ['https://accounts.spotify.com/authorize?client_id=1', true],
  ['https://www.last.fm/api/auth/?api_key=1', true],
  ['http://accounts.spotify.com/authorize', false],
  ['https://accounts.spotify.com.evil.example/', false],
  ['https://accounts.spotify.com@evil.example/', false],
  ['https://www.last.fm/user/me', false],
  ['file:///etc/passwd', false],
  ['', false],
])('a page may have %s opened: %s', (address, allowed) => {
  expect(isSignInPage(address)).toBe(allowed);
});
