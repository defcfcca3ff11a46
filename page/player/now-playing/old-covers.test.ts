// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from 'vitest';
import { emit } from '../../shell/events';
import { fakePlayer, song } from '../for-tests/fake-player';
import { setTrackLoading } from '../stream/loading';
import { setUpOldCovers } from './old-covers';

afterEach(() => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

test('memory is given back once in a dozen songs, and not before the new one sounds', async () => {
  vi.useFakeTimers();
  fakePlayer();
  const trimMemory = vi.fn();
  vi.stubGlobal('hostAPI', { trimMemory });
  setUpOldCovers();
  setTrackLoading(true);
  for (let count = 0; count < 20; count++) emit('plovik:song-started', song(`song${count}`));
  await vi.advanceTimersByTimeAsync(100);
  expect(trimMemory).not.toHaveBeenCalled();
  setTrackLoading(false);
  await vi.advanceTimersByTimeAsync(0);
  expect(trimMemory).toHaveBeenCalledOnce();
});
