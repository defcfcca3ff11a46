/** The Line/Word button, and the rows of the settings that say how lyrics are found and shown. */

import { byId } from '../shell/elements';
import { state } from '../shell/state';
import { get, whenChanged } from '../shell/storage/settings';
import { I18N } from '../shell/words';
import { reloadLyrics } from './load';
import { getLyricsEase, getLyricsSpeed, isWordMode } from './preferences';
import { renderMiniLyrics } from './view/mini';
import { renderLyricsView } from './view/view';
import { fetchAndUpgradeWords } from './word-times';

/** How long a line takes to light up at normal speed. */
const LIGHTING_S = 0.45;

export function setUpLyricsSettings(): void {
  whenChanged(['lyricsSource', 'wordSource'], reloadLyrics);
  whenChanged(['wordStyle'], renderLyricsView);
  whenChanged(['lyricsEase', 'lyricsSpeed', 'lyricsTightness'], applyLyricsMotion);
  whenChanged(['karaokeWords'], () => setMode(state.lyricsMode));
  applyLyricsMotion();

  byId('btn-lyrics-mode')?.addEventListener('click', () =>
    setMode(state.lyricsMode === 'word' ? 'line' : 'word'),
  );
}

/** Word mode is refused while its switch is off. */
function setMode(wanted: typeof state.lyricsMode): void {
  const before = state.lyricsMode;
  state.lyricsMode = wanted;
  if (!isWordMode()) state.lyricsMode = 'line';
  if (state.lyricsMode === before) return;
  I18N.text(byId('btn-lyrics-mode'), isWordMode() ? 'Word' : 'Line');
  renderLyricsView();
  renderMiniLyrics();
  void fetchAndUpgradeWords();
}

function applyLyricsMotion(): void {
  const speed = getLyricsSpeed();
  const { style } = document.documentElement;
  style.setProperty('--lyric-ease', getLyricsEase().css);
  style.setProperty('--lyric-duration', `${(LIGHTING_S / speed).toFixed(2)}s`);
  style.setProperty('--lyric-fw', `${get('lyricsTightness')}%`);
  byId('val-lyrics-speed')?.replaceChildren(`${speed.toFixed(1)}x`);
}
