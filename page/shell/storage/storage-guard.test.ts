// @vitest-environment happy-dom

import { expect, test, vi } from 'vitest';
import { on } from '../events';
import { ProfileStorage } from './profiles';
import { guardStorage, refuseWrites, whenStorageIsFull } from './storage-guard';

/** A storage with room for a few characters. */
function smallStorage(room: number): Storage {
  const entries = new Map<string, string>();
  const size = () => [...entries].reduce((sum, [key, value]) => sum + key.length + value.length, 0);
  return {
    get length() {
      return entries.size;
    },
    key: (index) => [...entries.keys()][index] ?? null,
    getItem: (key) => entries.get(key) ?? null,
    removeItem: (key) => void entries.delete(key),
    clear: () => entries.clear(),
    setItem(key, value) {
      const old = entries.get(key);
      entries.set(key, value);
      if (size() <= room) return;
      if (old === undefined) entries.delete(key);
      else entries.set(key, old);
      throw new DOMException('full', 'QuotaExceededError');
    },
  };
}

test('a full storage makes room, then loses the write and says so once a minute', () => {
  vi.useFakeTimers();
  const storage = new ProfileStorage(smallStorage(100), 'default');
  Object.defineProperty(window, 'localStorage', { value: storage, configurable: true });
  guardStorage();
  const lost: string[] = [];
  on('plovik:storage-full', (key) => lost.push(key));

  localStorage.setItem('plovik_i18n_snap', 'x'.repeat(80));
  localStorage.setItem('list', 'y'.repeat(60));
  expect(localStorage.getItem('list')).toHaveLength(60);
  expect(localStorage.getItem('plovik_i18n_snap')).toBeNull();

  // A helper that writes while the storage is full must not call for help again.
  whenStorageIsFull(() => localStorage.setItem('statistics', 'z'.repeat(90)));
  localStorage.setItem('big', 'b'.repeat(90));
  localStorage.setItem('big', 'b'.repeat(90));
  expect(lost).toHaveLength(1);
  expect(localStorage.getItem('list')).toHaveLength(60);

  vi.advanceTimersByTime(60_000);
  localStorage.setItem('selvo-audience-q', 'q'.repeat(90));
  expect(lost).toHaveLength(1);
  localStorage.setItem('big', 'b'.repeat(90));
  expect(lost).toHaveLength(2);
  vi.useRealTimers();
});

test('on a full disk nothing is removed that the next start would miss, and a sign-in still ends', () => {
  Object.defineProperty(window, 'localStorage', { value: smallStorage(999), configurable: true });
  guardStorage();
  for (const key of ['before', 'plovik_sync_account']) localStorage.setItem(key, 'text');
  refuseWrites(true);
  for (const key of ['before', 'plovik_sync_account']) localStorage.removeItem(key);
  refuseWrites(false);
  expect([localStorage.getItem('before'), localStorage.getItem('plovik_sync_account')]).toEqual([
    'text',
    null,
  ]);
});

test('a key that its owner made smaller stays so, and nothing counts as lost', () => {
  Object.defineProperty(window, 'localStorage', { value: smallStorage(90), configurable: true });
  guardStorage();
  vi.setSystemTime(Date.now() + 3_600_000);
  const lost = vi.fn();
  on('plovik:storage-full', lost);
  whenStorageIsFull(() => localStorage.setItem('days', 'folded'));
  localStorage.setItem('days', 'd'.repeat(200));
  expect(localStorage.getItem('days')).toBe('folded');
  expect(lost).not.toHaveBeenCalledWith('days');
});

test('room is made in turn, and nothing more goes where that is enough', () => {
  Object.defineProperty(window, 'localStorage', { value: smallStorage(200), configurable: true });
  guardStorage();
  whenStorageIsFull(() => localStorage.removeItem('others'));
  whenStorageIsFull(() => localStorage.setItem('queue', 'short'));
  for (const key of ['queue', 'others']) localStorage.setItem(key, 'd'.repeat(80));
  const lost = vi.fn();
  on('plovik:storage-full', lost);
  localStorage.setItem('list', 'y'.repeat(90));
  const lengths = ['queue', 'others', 'list'].map((key) => localStorage.getItem(key)?.length);
  expect(lengths).toEqual([80, undefined, 90]);
  expect(lost).not.toHaveBeenCalled();
});
