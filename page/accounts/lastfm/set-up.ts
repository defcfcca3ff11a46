import { byId } from '../../shell/elements';
import { on } from '../../shell/events';
import { drawAccount, isScrobbling, refresh, setScrobbling } from './account';
import { setUpLastfmDialog } from './dialog';
import { announceSong, followListening } from './scrobbling';

export function setUpLastfm(): void {
  byId('btn-lastfm-toggle')?.addEventListener('click', () => {
    setScrobbling(!isScrobbling());
    void announceSong();
  });
  on('plovik:i18n', drawAccount);
  setUpLastfmDialog();
  followListening();
  void refresh();
}
