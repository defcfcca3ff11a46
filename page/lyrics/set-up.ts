import { isSameTrack } from '../../shared/songs/track-id';
import { el } from '../shell/elements';
import { on } from '../shell/events';
import { state } from '../shell/state';
import { setUpKaraoke } from './karaoke/set-up';
import { completeLyrics, reloadLyrics } from './load';
import { setUpLyricsEditor } from './own/editor';
import { takeOwnLyricsAlong } from './own/saving';
import { setUpTapSync } from './own/tap-sync';
import { setUpLyricsSettings } from './settings';
import { songName } from './song-query';
import { setUpTranslation } from './translation';
import { setUpHighlight } from './view/highlight';
import { setUpMiniLyrics } from './view/mini';

export function setUpLyrics(): void {
  on('plovik:song-started', reloadLyrics);
  on('plovik:song-renamed', ({ track, before }) => {
    if (isSameTrack(track, state.currentTrack)) reloadLyrics();
    void takeOwnLyricsAlong(songName(before), songName(track));
  });
  // The song that came back from the last run has its lyrics before it plays.
  on('plovik:ready', reloadLyrics);
  on('plovik:network-back', completeLyrics);
  if (el.lyricsContainer) setUpHighlight(el.lyricsContainer);
  setUpMiniLyrics();
  setUpLyricsSettings();
  setUpTranslation();
  setUpLyricsEditor();
  setUpTapSync();
  setUpKaraoke();
}
