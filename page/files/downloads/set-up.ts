import { setUpAlbumDownload } from './album-download';
import { setUpDownloadDialog } from './download-dialog';
import { setUpListDownloads } from './list-dialog';
import { setUpSongDownloads } from './song-dialog';

export function setUpDownloads(): void {
  setUpDownloadDialog();
  setUpSongDownloads();
  setUpListDownloads();
  setUpAlbumDownload();
}
