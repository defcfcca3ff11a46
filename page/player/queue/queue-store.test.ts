// @vitest-environment happy-dom

import { expect, test, vi } from 'vitest';
import { on } from '../../shell/events';
import { createState, state } from '../../shell/state';
import { installProfiles } from '../../shell/storage/profiles';
import { guardStorage } from '../../shell/storage/storage-guard';
import { allowQueueSaves, readQueueState, saveQueueState, setUpQueueSaves } from './queue-store';

vi.mock('../stream/place', () => ({ currentPosition: () => 0 }));

const ROOM = 60_000;

test('next to a big library the songs around the current one are stored, and fewer when it grows', () => {
  installProfiles();
  const write = localStorage.setItem.bind(localStorage);
  localStorage.setItem = (key, text) => {
    const keys = Array.from({ length: localStorage.length }, (_, at) => localStorage.key(at) ?? '');
    const others = keys.filter((other) => other !== key);
    const size = others.reduce((sum, other) => sum + (localStorage.getItem(other)?.length ?? 0), text.length);
    if (size > ROOM) throw new DOMException('full', 'QuotaExceededError');
    write(key, text);
  };
  guardStorage();
  createState();
  setUpQueueSaves();
  allowQueueSaves(true);
  const full = vi.fn();
  on('plovik:storage-full', full);
  const queue = Array.from({ length: 3000 }, (_, at) => ({
    ...{ id: `song${at}`, title: `Song ${at}`, artist: '', url: '', thumbnail: '', duration: 1 },
  }));
  Object.assign(state, { queue, queueIndex: 1500, currentTrack: queue[1500] });
  const saved = () => {
    const { queue = [], currentTrack, queueIndex = 0 } = readQueueState() ?? {};
    return { length: queue.length, current: [currentTrack?.id, queue[queueIndex]?.id] };
  };

  saveQueueState();
  const before = saved();
  expect(before.current).toEqual(['song1500', 'song1500']);
  expect(before.length).toBeGreaterThan(100);

  const library = 'x'.repeat(ROOM - 15_000);
  localStorage.setItem('library', library);
  expect(localStorage.getItem('library')).toBe(library);
  saveQueueState();
  expect(saved()).toEqual({ length: 100, current: before.current });
  localStorage.setItem('library', 'x'.repeat(ROOM - 3000));
  saveQueueState();
  expect(saved().current).toEqual(before.current);
  expect(full).not.toHaveBeenCalled();
});
