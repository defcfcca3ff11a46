import { EventEmitter } from 'node:events';
import type { BrowserWindow } from 'electron';
import { afterEach, expect, test, vi } from 'vitest';
import { installMenuBar } from './menu-bar';
import { hideOnClose, setUpTray, showTray } from './tray';

const { clicks, setApplicationMenu } = vi.hoisted(() => ({ clicks: vi.fn(), setApplicationMenu: vi.fn() }));
vi.mock('electron', () => ({
  app: { on: () => {}, getLocale: () => 'en' },
  Menu: { buildFromTemplate: () => ({}), setApplicationMenu },
  nativeImage: { createFromPath: () => ({ resize: () => ({}) }) },
  Tray: class {
    on = clicks;
    setToolTip() {}
    setContextMenu() {}
  },
}));
const windows = vi.hoisted(() => ({ main: null as unknown, show: vi.fn() }));
vi.mock('../window/main-window', () => ({ mainWindow: () => windows.main, showMainWindow: windows.show }));
vi.mock('../bridge/handle', () => ({ handle: (_name: string, act: (on: boolean) => void) => act(true) }));

const runOn = (platform: NodeJS.Platform) => vi.spyOn(process, 'platform', 'get').mockReturnValue(platform);
afterEach(() => {
  vi.restoreAllMocks();
  vi.clearAllMocks();
});

test.each([
  ['darwin', false],
  ['win32', true],
  ['linux', true],
] as const)('on %s a click on the icon toggles the window, and no menu holds Ctrl+R: %s', (system, so) => {
  runOn(system);
  showTray('');
  installMenuBar('');
  expect(clicks.mock.calls.length > 0).toBe(so);
  expect(setApplicationMenu).toHaveBeenCalledWith(so ? null : {});
});

test('macOS hides a window only once it has left full screen', () => {
  runOn('darwin');
  setUpTray();
  showTray('');
  const parts = { isFullScreen: () => true, setFullScreen: vi.fn(), hide: vi.fn() };
  const window = Object.assign(new EventEmitter(), parts);
  hideOnClose(window as unknown as BrowserWindow, { preventDefault: () => {} });
  expect(window.setFullScreen).toHaveBeenCalledWith(false);
  expect(window.hide).not.toHaveBeenCalled();
  window.emit('leave-full-screen');
  expect(window.hide).toHaveBeenCalled();
});

test('a minimised window comes back by the first click', () => {
  runOn('linux');
  showTray('');
  const window = { isVisible: () => true, isMinimized: vi.fn(() => true), hide: vi.fn() };
  windows.main = window;
  const click = clicks.mock.calls.at(-1)?.[1];
  click();
  expect([window.hide.mock.calls.length, windows.show.mock.calls.length]).toEqual([0, 1]);
  window.isMinimized.mockReturnValue(false);
  click();
  expect(window.hide).toHaveBeenCalled();
});
