/** The Settings category "Storage": what SELVO keeps on the disk, and where. */

import { whenShown } from '../../shell/layout/views';
import { setUpCacheDialog } from './cache-dialog';
import { setUpFolders, updateDownloadFolderUI, updateMusicFolderUI } from './folders';
import { setUpOfflineLibrary, updateOfflineStorageUI } from './offline-library';

export function setUpStorage(): void {
  setUpOfflineLibrary();
  setUpCacheDialog();
  setUpFolders();
  whenShown('settings', () => {
    void updateOfflineStorageUI();
    void updateMusicFolderUI();
    void updateDownloadFolderUI();
  });
}
