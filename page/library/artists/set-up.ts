import { el } from '../../shell/elements';
import { leavePage } from '../../shell/layout/views';
import { state } from '../../shell/state';
import { setUpArtistBio } from './artist-bio';
import { setUpArtistButtons } from './artist-buttons';
import { setUpArtistMusic } from './artist-music';
import { openTrackArtist } from './artist-page';
import { setUpFollowedCards } from './followed-cards';

export function setUpArtists(): void {
  el.btnBackArtist?.addEventListener('click', leavePage);
  for (const name of [el.playbarArtist, el.rightPanelArtist]) {
    name?.addEventListener('click', () => openTrackArtist(state.currentTrack));
  }
  setUpArtistBio();
  setUpArtistButtons();
  setUpArtistMusic();
  setUpFollowedCards();
}
