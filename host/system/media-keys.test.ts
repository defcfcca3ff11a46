import { afterAll, expect, test, vi } from 'vitest';
import { setUpMediaKeys } from './media-keys';

const keys = vi.hoisted(() => new Map<string, () => void>());
const handlers = vi.hoisted(() => new Map<string, (value?: boolean) => void>());
const pushed = vi.hoisted((): unknown[][] => []);

vi.mock('electron', () => ({
  globalShortcut: {
    // Another program holds the stop key.
    register: (key: string, press: () => void) => key !== 'MediaStop' && Boolean(keys.set(key, press)),
    unregister: (key: string) => keys.delete(key),
  },
}));
vi.mock('../window/main-window', () => ({ push: (...message: unknown[]) => pushed.push(message) }));
vi.mock('../bridge/handle', () => ({
  handle: (name: string, act: (value?: boolean) => void) => handlers.set(name, act),
}));

const { platform } = process;
const runOn = (name: string) => Object.defineProperty(process, 'platform', { value: name });
afterAll(() => runOn(platform));

test('the keys are taken on Windows only, from the first song on, and given back', () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  setUpMediaKeys();
  const want = (on: boolean) => handlers.get('set-media-keys')?.(on);
  runOn('linux');
  want(true);
  handlers.get('media-keys-active')?.();
  expect(keys.size).toBe(0);
  runOn('win32');
  want(true);
  expect([...keys.keys()]).toEqual(['MediaPlayPause', 'MediaNextTrack', 'MediaPreviousTrack']);
  keys.get('MediaNextTrack')?.();
  expect(pushed).toEqual([['media-command', 'next']]);
  want(false);
  expect(keys.size).toBe(0);
});
