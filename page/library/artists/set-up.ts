import { byId, el } from '../../shell/elements';
import { on } from '../../shell/events';
import { leavePage } from '../../shell/layout/views';
import { state } from '../../shell/state';
import { setUpArtistBio } from './artist-bio';
import { setUpArtistButtons } from './artist-buttons';
import { setUpArtistMusic } from './artist-music';
import { openArtistProfile, openTrackArtist } from './artist-page';
import { setUpFollowedCards } from './followed-cards';

export function setUpArtists(): void {
  byId('btn-back-artist')?.addEventListener('click', leavePage);
  for (const name of [el.playbarArtist, el.rightPanelArtist]) {
    name?.addEventListener('click', () => openTrackArtist(state.currentTrack));
  }
  on('plovik:open-artist', openArtistProfile);
  setUpArtistBio();
  setUpArtistButtons();
  setUpArtistMusic();
  setUpFollowedCards();
}
