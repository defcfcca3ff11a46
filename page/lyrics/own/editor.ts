/** The dialog in which the listener writes or corrects a song's lyrics. */

import { closeModal, onBackdropClick, openModal } from '../../shell/dialogs';
import { el } from '../../shell/elements';
import { state } from '../../shell/state';
import { showToast } from '../../shell/toasts';
import { showName } from '../../shell/widgets/show-name';
import { Tm } from '../../shell/words';
import { writeLrc } from '../lrc';
import { type SongName, songName } from '../song-query';
import { saveOwnLyrics } from './saving';

/** It stays the dialog's song when the next one starts. */
let customLyricsFor: SongName | null = null;

function openCustomLyricsEditor(): void {
  const field = el.customLyricsTextarea;
  if (!state.currentTrack || !field) {
    showToast(Tm('Play a track first to add lyrics'));
    return;
  }
  customLyricsFor = songName(state.currentTrack);
  showName(el.customLyricsTrackTitle, customLyricsFor.title, 'untitled');
  showName(el.customLyricsTrackArtist, customLyricsFor.artist);
  // With their stamps, so that correcting a word keeps the timing.
  field.value = writeLrc(state.syncedLyrics);
  openModal(el.customLyricsModal);
  field.setSelectionRange(0, 0);
  field.focus();
  field.scrollTop = 0;
}

function closeCustomLyricsEditor(): void {
  closeModal(el.customLyricsModal);
}

async function saveCustomLyrics(): Promise<void> {
  if (!customLyricsFor || !el.customLyricsTextarea) return;
  const lyrics = el.customLyricsTextarea.value.trim();
  const failure = await saveOwnLyrics(customLyricsFor, lyrics);
  if (failure !== null) {
    showToast(Tm('Failed to save lyrics: {0}', [failure]), 'error');
    return;
  }
  showToast(Tm(lyrics ? 'Lyrics saved successfully' : 'Lyrics removed'));
  closeCustomLyricsEditor();
}

export function setUpLyricsEditor(): void {
  el.btnAddCustomLyrics?.addEventListener('click', openCustomLyricsEditor);
  el.btnSaveCustomLyrics?.addEventListener('click', () => void saveCustomLyrics());
  el.btnCancelCustomLyrics?.addEventListener('click', closeCustomLyricsEditor);
  el.btnCloseCustomLyrics?.addEventListener('click', closeCustomLyricsEditor);
  onBackdropClick(el.customLyricsModal, closeCustomLyricsEditor);
}
