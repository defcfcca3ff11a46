/** Puts a playlist, or the playing song, into a link on the clipboard. */

import { withoutTopic } from '../../../shared/names';
import { copyText } from '../../shell/clipboard';
import { closeModal, openModal } from '../../shell/dialogs';
import { byId } from '../../shell/elements';
import { state } from '../../shell/state';
import { showToast } from '../../shell/toasts';
import { Tm, Tn } from '../../shell/words';
import { currentPlaylist } from '../playlists/playlists';
import { PlovikShare } from './plovik-share';
import type { PlaylistToShare } from './share-payload';
import { isOwnFile } from './share-rows';

async function sharePlaylist(playlist: PlaylistToShare | undefined): Promise<void> {
  if (!playlist) return;
  const made = await PlovikShare.encode(playlist).catch((error) => {
    console.warn('Failed to make a share link:', error);
    showToast(Tm("Couldn't make a link for this playlist"), 'error');
  });
  if (!made) return;
  if (!made.count) {
    showToast(Tm("Songs from your own files can't be shared, and this playlist has nothing else"));
    return;
  }
  const { WEB, webLink, appLink } = PlovikShare;
  const link = WEB ? webLink(made.payload) : appLink(made.payload);
  if (await copyText(link)) {
    const note = leftOutNote(playlist, made.count);
    const promise = WEB
      ? 'Link copied. Anyone can open it in the browser or in SELVO{0}'
      : 'Link copied. Anyone can open it in SELVO{0}';
    showToast(Tm(promise, [note && ` (${note})`]), 'success');
  } else {
    showLink(link);
  }
}

/** Own files are the usual reason; a link also has room for only so many songs. */
function leftOutNote({ tracks }: PlaylistToShare, count: number): string {
  const left = tracks.length - count;
  if (!left) return '';
  const note =
    left === tracks.filter(isOwnFile).length
      ? Tn(left, '1 song from your own files left out', '{0} songs from your own files left out')
      : Tn(left, '1 song left out', '{0} songs left out');
  return String(note);
}

function showLink(link: string): void {
  const field = byId('share-link-text', 'input');
  if (!field) return;
  field.value = link;
  openModal(byId('share-link-modal'));
  field.focus();
  field.select();
}

function sharePlayingSong(): void {
  const track = state.currentTrack;
  if (!track) showToast(Tm('Nothing is playing'));
  else if (isOwnFile(track)) showToast(Tm("Songs from your own files can't be shared"));
  else {
    const name = [track.title, withoutTopic(track.artist || '')].filter(Boolean).join(' · ') || 'A song';
    void sharePlaylist({ name, tracks: [track] });
  }
}

export function setUpShareButtons(): void {
  byId('btn-share-playlist')?.addEventListener('click', () => void sharePlaylist(currentPlaylist()));
  byId('btn-share-track')?.addEventListener('click', sharePlayingSong);
  byId('btn-close-share-link')?.addEventListener('click', () => closeModal(byId('share-link-modal')));
}
