import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { giveWayTo, restart } from './restart';

const { app, spawn } = vi.hoisted(() => ({
  app: {
    isPackaged: true,
    once: vi.fn(),
    quit: vi.fn(),
    relaunch: vi.fn(),
    releaseSingleInstanceLock: vi.fn(),
  },
  spawn: vi.fn((_program: string, _args: string[], _options: object) => ({
    on: () => ({ unref: () => {} }),
  })),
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
  expect(spawn).toHaveBeenCalledWith(expect.any(String), expect.any(Array), expect.objectContaining(options));
  const [program, args] = spawn.mock.calls[0] ?? [];
  expect([program, ...(args ?? [])]).toContain(file);
});

test.skipIf(process.platform === 'win32')(
  'the next copy starts once this one has let go of the storage',
  async () => {
    const { spawn: start } = await vi.importActual<typeof import('node:child_process')>('node:child_process');
    const running = start('sleep', ['60']);
    vi.spyOn(process, 'pid', 'get').mockReturnValue(running.pid ?? 0);
    giveWayTo('/bin/echo', ['here', 'a link']);
    app.once.mock.calls.find(([event]) => event === 'quit')?.[1]();
    const [program, args] = spawn.mock.calls[0] ?? [];
    const next = start(program ?? '', args ?? []);
    const isRunning = () => running.exitCode === null && running.signalCode === null;
    const seen = new Promise((resolve) =>
      next.stdout.once('data', (text) => resolve([String(text), isRunning()])),
    );
    running.kill();
    expect(await seen).toEqual(['here a link\n', false]);
  },
);

test('an installed copy on Windows comes back by Electron', () => {
  vi.spyOn(process, 'platform', 'get').mockReturnValue('win32');
  restart();
  expect(app.relaunch).toHaveBeenCalled();
  expect(app.quit).toHaveBeenCalled();
});
