import { resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import { expect, test, vi } from 'vitest';
import { type ChannelName, coerceArgs } from '../../shared/bridge/channels';
import { createHostApi, type PageSide, type Wire } from '../../shared/bridge/host-api';
import { appRoot } from '../window/pages';
import { handle } from './handle';

type Listener = (event: object, ...args: unknown[]) => unknown;
const registered = vi.hoisted(() => new Map<string, Listener>());
const windowPage = vi.hoisted(() => ({ name: 'the main window’s page' }));

vi.mock('electron', () => {
  const register = (channel: string, listener: Listener) => registered.set(channel, listener);
  return { ipcMain: { on: register, handle: register } };
});
vi.mock('../system/logger', () => ({ logError: () => {} }));
vi.mock('../window/main-window', () => ({ mainWindow: () => ({ webContents: windowPage }) }));

const ownPage = pathToFileURL(resolve(appRoot, 'build/pages/index.html')).href;
const send = (channel: string, url: string | null, sender: object, ...args: unknown[]) => {
  const event = { sender, senderFrame: url === null ? null : { url }, returnValue: undefined };
  return { answer: registered.get(channel)?.(event, ...args), event };
};

test.each([['https://selvo.example/index.html'], ['file:///etc/passwd'], ['data:text/html,x'], [null]])(
  'a page at %s is never heard',
  (url) => {
    const act = vi.fn(() => true as const);
    handle('copy-text', act);
    handle('window-close', act);
    handle('get-server-token', () => 'secret');
    expect(send('copy-text', url, windowPage, 'text').answer).toBeNull();
    send('window-close', url, windowPage);
    expect(act).not.toHaveBeenCalled();
    expect(send('get-server-token', url, windowPage).event.returnValue).toBeNull();
  },
);

test('own pages are heard, some channels only from the window’s page', () => {
  const act = vi.fn();
  handle('get-server-token', () => 'secret');
  handle('window-close', act);
  handle('selvo-film-signin', act);
  expect(send('get-server-token', ownPage, {}).event.returnValue).toBe('secret');
  send('window-close', ownPage, {});
  expect(act).toHaveBeenCalledTimes(1);
  send('selvo-film-signin', ownPage, {}, 'code');
  expect(act).toHaveBeenCalledTimes(1);
  send('selvo-film-signin', ownPage, windowPage, 'code');
  expect(act).toHaveBeenLastCalledWith('code');
});

test('a page that waits for a value gets one, also where the host fails', () => {
  handle('get-server-token', () => {
    throw new Error('no server');
  });
  expect(send('get-server-token', ownPage, windowPage).event.returnValue).toBeNull();
});

test.each([
  [async () => 'found', 'found'],
  [() => Promise.reject(new Error('no server')), null],
])('it waits for as long as the host has to look for it', async (look, value) => {
  handle('get-server-token', look);
  const { event } = send('get-server-token', ownPage, windowPage);
  expect(event.returnValue).toBeUndefined();
  await expect.poll(() => event.returnValue).toBe(value);
});

const sent: unknown[] = [];
const record = (channel: ChannelName, ...args: unknown[]) =>
  sent.push([channel, ...coerceArgs(channel, args)]);
const wire = {
  send: record,
  ask: async (channel: ChannelName, ...args: unknown[]) => record(channel, ...args),
};
const api = (isOwnFile: boolean) =>
  createHostApi({ ...wire, on: () => {} } as unknown as Wire, { isOwnFile } as PageSide);

test('members send what their channels expect, whatever a page passes', () => {
  const page = api(true) as unknown as Record<string, (...args: unknown[]) => unknown>;
  const browser = api(true).browser;
  page.selvoOpen?.('film');
  page.setAppIcon?.();
  page.selvoFilmProfile?.('');
  page.selvoFilmLook?.('blue');
  page.selvoMusicNow?.(null, 1);
  page.importAudioFiles?.({ folder: 'yes' });
  page.importAudioFiles?.();
  page.setDataDir?.('/music', true);
  page.resetDownloadDir?.();
  page.copyText?.(0);
  browser?.bounds({ x: 1, y: 2.5, width: Number.NaN, height: '9' as unknown as number });
  browser?.nav('go');
  expect(sent).toEqual([
    ['selvo-open', 'film', '', '/'],
    ['set-app-icon', ''],
    ['selvo-film-profile', 'auto'],
    ['selvo-film-look', null],
    ['selvo-music-now', null, true],
    ['import-audio-files', { folder: true }],
    ['import-audio-files', undefined],
    ['set-data-dir', { dir: '/music', move: true, reset: false }],
    ['set-download-dir', { dir: '', move: false, reset: true }],
    ['copy-text', '0'],
    ['sb:bounds', { x: 1, y: 2.5, width: 0, height: 0 }],
    ['sb:nav', 'go', ''],
  ]);
  expect(api(false).browser).toBeNull();
});
