import { BrowserWindow, type Event, shell } from 'electron';
import { origins } from '../../server/outside/origins';
import { isHttps } from './answers';
import { googleSession, isSignedIn, partitionFor } from './partition';

const CHECK_MS = 1000;

/** Shows Google's sign-in until it has led to YouTube or the person closes it. True when signed in. */
export async function login(parent: BrowserWindow | null, profile: string): Promise<boolean> {
  const window = openSignInWindow(parent, profile);
  const { webContents } = window;
  let hasArrived = false;

  async function check(): Promise<void> {
    if (window.isDestroyed()) return;
    const address = webContents.getURL();
    const isHome = [origins.youtube, origins.youtubeMusic].some((home) => address.startsWith(`${home}/`));
    if (!isHome || !(await isSignedIn(profile)) || window.isDestroyed()) return;
    hasArrived = true;
    // Not `close`, which the site's page could refuse.
    window.destroy();
  }
  const look = () => void check();
  const timer = setInterval(look, CHECK_MS);
  webContents.on('did-navigate', look);
  webContents.on('did-navigate-in-page', look);
  webContents.on('did-finish-load', look);

  const query = new URLSearchParams({ service: 'youtube', continue: `${origins.youtubeMusic}/` });
  // After a failed load the window can still be closed.
  window.loadURL(`${origins.googleAccounts}/ServiceLogin?${query}`).catch(() => {});

  await new Promise<void>((resolve) => window.once('closed', () => resolve()));
  clearInterval(timer);
  return hasArrived || (await isSignedIn(profile));
}

function openSignInWindow(parent: BrowserWindow | null, profile: string): BrowserWindow {
  // First, so that the window is born with the partition's user agent and refusals.
  googleSession(profile);
  const window = new BrowserWindow({
    width: 480,
    height: 680,
    title: 'Log in to Google',
    ...(parent && { parent, modal: true }),
    autoHideMenuBar: true,
    webPreferences: {
      partition: partitionFor(profile),
      sandbox: true,
      contextIsolation: true,
      nodeIntegration: false,
      webviewTag: false,
    },
  });
  window.webContents.setWindowOpenHandler(({ url }) => {
    if (isHttps(url)) void shell.openExternal(url);
    return { action: 'deny' };
  });
  const keepToHttps = (event: Event, url: string) => {
    if (!isHttps(url)) event.preventDefault();
  };
  window.webContents.on('will-navigate', keepToHttps);
  window.webContents.on('will-redirect', keepToHttps);
  return window;
}
