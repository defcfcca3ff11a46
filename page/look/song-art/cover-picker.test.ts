// @vitest-environment happy-dom

import { beforeEach, expect, test, vi } from 'vitest';
import { type CoverCandidate, coverCandidatesFor } from './cover-candidates';
import { findCovers, resetCoverPicker } from './cover-picker';

vi.mock('./cover-candidates', () => ({ coverCandidatesFor: vi.fn() }));

const track = {
  id: '1',
  title: 'Red',
  artist: '',
  duration: 1,
  thumbnail: '',
  url: '',
  platform: 'local',
} as const;
const FOUND: CoverCandidate[] = [{ address: 'https://covers.test/red.jpg', source: 'Apple Music' }];
const choices = () => document.querySelectorAll('.track-art-choice').length;

beforeEach(() => {
  document.body.innerHTML = '<p id="track-art-picker-status"></p><div id="track-art-picker-grid"></div>';
  vi.mocked(coverCandidatesFor).mockResolvedValue(FOUND);
});

test('covers found for the song before are not offered for the next', async () => {
  const search = findCovers(track, () => {});
  resetCoverPicker();
  await search;
  expect(choices()).toBe(0);
});

test('a cover that does not load is not offered', async () => {
  await findCovers(track, () => {});
  expect(choices()).toBe(1);
  document.querySelector('img')?.dispatchEvent(new Event('error'));
  expect([choices(), document.querySelector('p')?.textContent]).toEqual([0, 'No covers found']);
});
