import { app } from 'electron';
import { handle } from '../bridge/handle';
import { attempt } from '../system/attempt';
import { pickPath, trNative } from '../system/dialogs';
import { cacheSize, clearCache } from './cache';
import { changeDataDir, changeDownloadDir } from './folder-change';
import { dataDir, defaultDataDir, repairConfig, resolveDownloadDir, setDownloadDir } from './platform';

/** The storage settings: where music and downloads lie, and what the caches hold. */
export function setUpFolders(): void {
  attempt(repairConfig, undefined);
  // A folder changes only to the one just picked here, never to a path that a page names by itself.
  let pickedDataDir: string | null = null;
  let pickedDownloadDir: string | null = null;

  handle('get-data-dir', () => {
    const dir = dataDir();
    return { dir, defaultDir: defaultDataDir(), isCustom: dir !== defaultDataDir() };
  });
  handle('pick-data-dir', async () => {
    const title = trNative('Choose music folder', 'Choisir le dossier de musique');
    pickedDataDir = await pickFolder(title, dataDir());
    return pickedDataDir;
  });
  handle('set-data-dir', async ({ dir, move }) => {
    const result = await changeDataDir({ dir, move, picked: pickedDataDir });
    if (result.ok) pickedDataDir = null;
    return result;
  });

  handle('get-download-dir', () => {
    const custom = resolveDownloadDir();
    const defaultDir = systemDownloadDir();
    return { dir: custom ?? defaultDir ?? '', defaultDir, isCustom: custom !== null };
  });
  handle('pick-download-dir', async () => {
    const title = trNative('Choose download folder', 'Choisir le dossier de téléchargement');
    pickedDownloadDir = await pickFolder(title, downloadDir());
    return pickedDownloadDir;
  });
  handle('set-download-dir', async ({ dir, reset }) => {
    if (!reset) return changeDownloadDir({ dir, picked: pickedDownloadDir });
    setDownloadDir('');
    return { ok: true, dir: systemDownloadDir(), reset: true };
  });

  handle('get-cache-size', cacheSize);
  handle('clear-cache', clearCache);
}

/** Where saved songs go now; null where the system has no download folder and none is chosen. */
export function downloadDir(): string | null {
  return resolveDownloadDir() ?? systemDownloadDir();
}

function systemDownloadDir(): string | null {
  try {
    return app.getPath('downloads');
  } catch {
    return null;
  }
}

function pickFolder(title: string, start: string | null): Promise<string | null> {
  return pickPath({
    title,
    ...(start ? { defaultPath: start } : {}),
    properties: ['openDirectory', 'createDirectory'],
  });
}
