import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { giveWayTo, restart, startOver } from './restart';

const { app, spawn } = vi.hoisted(() => ({
  app: {
    isPackaged: true,
    once: vi.fn(),
    exit: vi.fn(),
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

const quitting = () => app.once.mock.calls.find(([event]) => event === 'quit')?.[1]();
const args = process.argv.slice(1);

test.each<[string, Record<string, string>, string]>([
  ['an AppImage', { APPIMAGE: '/opt/SELVO.AppImage' }, '/opt/SELVO.AppImage'],
  ['a Linux package', {}, process.execPath],
])('%s is started by us as we quit, since Electron can’t bring it back whole', (_, env, file) => {
  vi.spyOn(process, 'platform', 'get').mockReturnValue('linux');
  for (const [name, value] of Object.entries(env)) vi.stubEnv(name, value);
  restart();
  expect(spawn).not.toHaveBeenCalled();
  expect(app.quit).toHaveBeenCalled();
  quitting();
  expect(app.relaunch).not.toHaveBeenCalled();
  expect(spawn.mock.calls[0]?.[1]).toEqual(expect.arrayContaining([file, ...args]));
  // The next one may be an installed copy.
  expect(process.env.APPIMAGE).toBeUndefined();
});

test.skipIf(process.platform === 'win32')(
  'the next copy starts once this one has let go of the storage',
  async () => {
    const { spawn: start } = await vi.importActual<typeof import('node:child_process')>('node:child_process');
    const running = start('sleep', ['60']);
    vi.spyOn(process, 'pid', 'get').mockReturnValue(running.pid ?? 0);
    giveWayTo('/bin/echo', ['here', 'a link']);
    quitting();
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

test.each<[string, Record<string, string>, object]>([
  ['an installed copy', {}, { args }],
  [
    'the portable program',
    { PORTABLE_EXECUTABLE_FILE: 'D:\\SELVO.exe' },
    { execPath: 'D:\\SELVO.exe', args },
  ],
])('on Windows, Electron waits until %s has ended and brings it back', (_, env, given) => {
  vi.spyOn(process, 'platform', 'get').mockReturnValue('win32');
  for (const [name, value] of Object.entries(env)) vi.stubEnv(name, value);
  restart();
  expect(app.relaunch.mock.calls).toEqual([[given]]);
  expect(process.env.PORTABLE_EXECUTABLE_FILE).toBeUndefined();
  expect(app.quit).toHaveBeenCalled();
});

test('a start that failed is ended without asking anybody', () => {
  vi.spyOn(process, 'platform', 'get').mockReturnValue('linux');
  startOver();
  expect(spawn).toHaveBeenCalled();
  expect(app.exit).toHaveBeenCalled();
  expect(app.quit).not.toHaveBeenCalled();
});
