import { afterEach, expect, test, vi } from 'vitest';
import { restart } from './restart';

const { app, spawn } = vi.hoisted(() => ({
  app: { once: vi.fn(), quit: vi.fn(), relaunch: vi.fn(), releaseSingleInstanceLock: vi.fn() },
  spawn: vi.fn(() => ({ on: () => ({ unref: () => {} }) })),
}));
vi.mock('electron', () => ({ app }));
vi.mock('node:child_process', async (original) => ({ ...(await original()), spawn }));
afterEach(() => vi.unstubAllEnvs());

test('an AppImage is started by us as we quit, since Electron can’t bring it back', () => {
  vi.stubEnv('APPIMAGE', '/opt/SELVO.AppImage');
  restart();
  expect(app.relaunch).not.toHaveBeenCalled();
  expect(spawn).not.toHaveBeenCalled();
  expect(app.quit).toHaveBeenCalled();
  app.once.mock.calls.find(([event]) => event === 'quit')?.[1]();
  const detached = expect.objectContaining({ detached: true });
  expect(spawn).toHaveBeenCalledWith('/opt/SELVO.AppImage', expect.anything(), detached);
});
