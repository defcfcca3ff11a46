import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { restart } from './restart';

const { app, spawn } = vi.hoisted(() => ({
  app: {
    isPackaged: true,
    once: vi.fn(),
    quit: vi.fn(),
    relaunch: vi.fn(),
    releaseSingleInstanceLock: vi.fn(),
  },
  spawn: vi.fn(() => ({ on: () => ({ unref: () => {} }) })),
}));
vi.mock('electron', () => ({ app }));
vi.mock('node:child_process', async (original) => ({ ...(await original()), spawn }));

beforeEach(() => vi.clearAllMocks());
afterEach(() => {
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
});

test.each<[string, NodeJS.Platform, Record<string, string>, string]>([
  ['an AppImage', 'linux', { APPIMAGE: '/opt/SELVO.AppImage' }, '/opt/SELVO.AppImage'],
  ['a Linux package', 'linux', {}, process.execPath],
  ['the portable program', 'win32', { PORTABLE_EXECUTABLE_FILE: 'D:\\SELVO.exe' }, 'D:\\SELVO.exe'],
])('%s is started by us as we quit, since Electron can’t bring it back whole', (_, platform, env, file) => {
  vi.spyOn(process, 'platform', 'get').mockReturnValue(platform);
  for (const [name, value] of Object.entries(env)) vi.stubEnv(name, value);
  restart();
  expect(app.relaunch).not.toHaveBeenCalled();
  expect(spawn).not.toHaveBeenCalled();
  expect(app.quit).toHaveBeenCalled();
  app.once.mock.calls.find(([event]) => event === 'quit')?.[1]();
  // The next one may be an installed copy.
  const clean = { APPIMAGE: undefined, PORTABLE_EXECUTABLE_FILE: undefined };
  const options = { detached: true, env: expect.objectContaining(clean) };
  expect(spawn).toHaveBeenCalledWith(file, expect.anything(), expect.objectContaining(options));
});

test('an installed copy on Windows comes back by Electron', () => {
  vi.spyOn(process, 'platform', 'get').mockReturnValue('win32');
  restart();
  expect(app.relaunch).toHaveBeenCalled();
  expect(app.quit).toHaveBeenCalled();
});
