/**
 * Runs the built host without Electron's binary: the same code finds this layer behind
 * `require('electron')`, and an installed browser shows its pages.
 */
import Module from 'node:module';
import { join } from 'node:path';
import type * as Electron from 'electron';
import { app } from './app';
import { appFolder, unpacked } from './archive';
import { BrowserWindow } from './browser-window';
import { ipcMain } from './ipc';
import { Keyboard } from './keyboard';
import { actAsPerson } from './person';
import { createSafeStorage } from './safe-storage';
import { session } from './session';
import {
  clipboard,
  dialog,
  globalShortcut,
  Menu,
  Notification,
  nativeImage,
  nativeTheme,
  net,
  powerMonitor,
  screen,
  shell,
  Tray,
} from './system';
import { WebContentsView } from './views/web-contents-view';

const electron = {
  app,
  BrowserWindow,
  clipboard,
  dialog,
  globalShortcut,
  ipcMain,
  Menu,
  Notification,
  nativeImage,
  nativeTheme,
  net,
  powerMonitor,
  safeStorage: createSafeStorage(
    () => app.isReady(),
    () => app.commandLine.getSwitchValue('password-store'),
  ),
  screen,
  session,
  shell,
  Tray,
  WebContentsView,
  webContents: { getFocusedWebContents: () => Keyboard.page ?? null },
} satisfies { [Name in keyof typeof Electron]?: unknown };

type Load = (request: string, ...rest: unknown[]) => unknown;
const loader = Module as unknown as { _load: Load };
const load = loader._load;
loader._load = (request, ...rest) => {
  if (request === 'electron') return electron;
  return load.call(Module, request === 'original-fs' ? 'fs' : unpacked(request), ...rest);
};

process.on('message', actAsPerson);
require(join(appFolder, 'build', 'host', 'boot.js'));
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => app.quit());
setImmediate(() => {
  app
    .start((size) => screen.use(size))
    .catch((error) => {
      console.error(String(error.message ?? error));
      process.exit(1);
    });
});
