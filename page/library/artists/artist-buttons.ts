/** Follow and Block on the artist's page. */

import {
  type ArtistRecord,
  isArtistBlocked,
  isArtistFollowed,
  toggleFollowArtist,
} from '../../../shared/library-rules';
import { byId } from '../../shell/elements';
import { on } from '../../shell/events';
import { tellStorageFull } from '../../shell/storage/stored-lists';
import { showToast } from '../../shell/toasts';
import { I18N, type OwnText, Tm } from '../../shell/words';
import { getBlocks, toggleBlockArtist } from '../blocks/blocks';
import { getFollowedArtists, setFollowedArtists } from './followed';

let artistOnPage: ArtistRecord = {};

export function showArtistButtons(artist: ArtistRecord): void {
  artistOnPage = artist;
  updateButtons();
}

function updateButtons(): void {
  showState('btn-follow-artist', isArtistFollowed(getFollowedArtists(), artistOnPage), 'Following', 'Follow');
  showState('btn-block-artist', isArtistBlocked(getBlocks().artists, artistOnPage.name), 'Blocked', 'Block');
}

function showState(id: string, isOn: boolean, onText: OwnText, offText: OwnText): void {
  byId(id)?.setAttribute('aria-pressed', String(isOn));
  I18N.text(byId(id), isOn ? onText : offText);
}

function toggleFollow(): void {
  if (!artistOnPage.name) return;
  const before = getFollowedArtists();
  const { list, followed } = toggleFollowArtist(before, artistOnPage);
  if (list === before) return;
  if (setFollowedArtists(list))
    showToast(Tm(followed ? 'Following {0}' : 'Unfollowed {0}', [artistOnPage.name]));
  else tellStorageFull();
}

export function setUpArtistButtons(): void {
  byId('btn-follow-artist')?.addEventListener('click', toggleFollow);
  byId('btn-block-artist')?.addEventListener('click', () => toggleBlockArtist(artistOnPage.name ?? ''));
  on('plovik:followed', updateButtons);
  on('plovik:blocks', updateButtons);
}
