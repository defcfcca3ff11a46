import { EventEmitter } from 'node:events';
import type { BrowserWindow } from 'electron';
import { afterEach, expect, test, vi } from 'vitest';
import { login } from './sign-in';

const opened: EventEmitter[] = [];

vi.mock('electron', () => ({
  BrowserWindow: class extends EventEmitter {
    webContents = Object.assign(new EventEmitter(), { setWindowOpenHandler() {} });
    loadURL = async () => {};
    constructor(readonly options: object) {
      super();
      opened.push(this);
    }
  },
  session: {
    fromPartition: () => ({
      setUserAgent() {},
      setPermissionRequestHandler() {},
      setPermissionCheckHandler() {},
      cookies: { get: async () => [] },
    }),
  },
}));
vi.mock('../system/logger', () => ({ logError() {} }));

afterEach(() => vi.restoreAllMocks());

// What is modal on macOS is a sheet without a button to close it.
test.each([
  ['darwin', false],
  ['win32', true],
] as const)(
  'whoever changes their mind can close the window; on %s it is modal: %s',
  async (system, modal) => {
    vi.spyOn(process, 'platform', 'get').mockReturnValue(system);
    const parent = {} as BrowserWindow;
    const answer = login(parent, 'default');
    await expect.poll(() => opened).toHaveLength(1);
    const [window] = opened.splice(0);
    expect(window).toMatchObject({ options: { parent, modal } });
    window?.emit('closed');
    expect(await answer).toBe(false);
  },
);
