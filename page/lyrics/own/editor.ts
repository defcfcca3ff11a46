/** The dialog in which the listener writes or corrects a song's lyrics. */

import { closeModal, onBackdropClick, openModal } from '../../shell/dialogs';
import { byId } from '../../shell/elements';
import { state } from '../../shell/state';
import { showToast } from '../../shell/toasts';
import { showArtistName, showName } from '../../shell/widgets/show-name';
import { Tm } from '../../shell/words';
import { writeLrc } from '../lrc';
import { type SongName, songName } from '../song-query';
import { saveOwnLyrics } from './saving';

/** It stays the dialog's song when the next one starts. */
let customLyricsFor: SongName | null = null;

/** What the field was filled with, or held when it was saved or given up. */
let settled = '';

const dialog = () => byId('custom-lyrics-modal');
const textField = () => byId('custom-lyrics-textarea', 'textarea');

function openCustomLyricsEditor(): void {
  const field = textField();
  if (!state.currentTrack || !field) {
    showToast(Tm('Play a track first to add lyrics'));
    return;
  }
  const song = songName(state.currentTrack);
  const isSame = song.title === customLyricsFor?.title && song.artist === customLyricsFor.artist;
  // A stray click or Escape has closed the dialog: what was typed is still there.
  const isUnsaved = isSame && field.value !== settled;
  customLyricsFor = song;
  showName(byId('custom-lyrics-track-title'), customLyricsFor.title, 'untitled');
  showArtistName(byId('custom-lyrics-track-artist'), customLyricsFor.artist);
  if (!isUnsaved) {
    // With their stamps, so that correcting a word keeps the timing.
    field.value = writeLrc(state.syncedLyrics);
    settled = field.value;
  }
  openModal(dialog());
  field.setSelectionRange(0, 0);
  field.focus();
  field.scrollTop = 0;
}

function closeCustomLyricsEditor(): void {
  closeModal(dialog());
}

async function saveCustomLyrics(): Promise<void> {
  const field = textField();
  if (!customLyricsFor || !field) return;
  const lyrics = field.value.trim();
  const failure = await saveOwnLyrics(customLyricsFor, lyrics);
  if (failure !== null) {
    showToast(Tm('Failed to save lyrics: {0}', [failure]), 'error');
    return;
  }
  showToast(Tm(lyrics ? 'Lyrics saved successfully' : 'Lyrics removed'));
  settleCustomLyrics();
}

function settleCustomLyrics(): void {
  settled = textField()?.value ?? '';
  closeCustomLyricsEditor();
}

export function setUpLyricsEditor(): void {
  byId('btn-add-custom-lyrics')?.addEventListener('click', openCustomLyricsEditor);
  byId('btn-save-custom-lyrics')?.addEventListener('click', () => void saveCustomLyrics());
  byId('btn-cancel-custom-lyrics')?.addEventListener('click', settleCustomLyrics);
  byId('btn-close-custom-lyrics')?.addEventListener('click', closeCustomLyricsEditor);
  onBackdropClick(dialog(), closeCustomLyricsEditor);
}
