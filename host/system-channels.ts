import { pathToFileURL } from 'node:url';
import { app, clipboard, shell } from 'electron';
import { getSystemAudioOutputInfo } from '../server/sound-output';
import { handle } from './bridge/handle';
import { pickPath, trNative } from './dialogs';
import { linkIn } from './links';
import { createPageErrorLog, logDir } from './logger';
import { appVersion } from './pages';
import { readStartupConfig, writeStartupConfig } from './platform';

/** Small services of the system that a page can't reach by itself. */
export function setUpSystemChannels(): void {
  handle('get-app-version', appVersion);
  handle('open-external', (address) => {
    if (isSignInPage(address)) void shell.openExternal(address);
  });
  handle('copy-text', (text) => {
    clipboard.writeText(text);
    return true;
  });
  handle('pick-media', async () => {
    const name = trNative('Images and videos', 'Images et vidéos');
    const extensions = ['png', 'jpg', 'jpeg', 'webp', 'gif', 'mp4', 'webm'];
    const path = await pickPath({ properties: ['openFile'], filters: [{ name, extensions }] });
    return path && pathToFileURL(path).href;
  });

  handle('get-audio-output-info', getSystemAudioOutputInfo);
  handle('get-hw-accel', () => readStartupConfig().hwAccel !== false);
  handle('set-hw-accel', (hwAccel) => void writeStartupConfig({ hwAccel }));
  handle('restart-app', restart);

  handle('log-error', createPageErrorLog());
  handle('open-logs-folder', () => void shell.openPath(logDir()));
}

/** The only outside pages that a page may have opened; ordinary links open by themselves. */
export function isSignInPage(address: string): boolean {
  return /^https:\/\/(accounts\.spotify\.com\/|www\.last\.fm\/api\/auth\/)/.test(address);
}

function restart(): void {
  // Packed in one file, the running executable lies in a folder that vanishes with its process.
  const packed = process.env.APPIMAGE || process.env.PORTABLE_EXECUTABLE_FILE;
  // A link that this run was opened with has been followed already.
  const link = linkIn(process.argv);
  const args = process.argv.slice(1).filter((argument) => argument !== link);
  app.relaunch({ args, ...(packed ? { execPath: packed } : {}) });
  app.quit();
}
