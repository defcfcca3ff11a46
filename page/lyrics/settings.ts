/** The Line/Word button, and the rows of the settings that say how lyrics are found and shown. */

import { wireSettingDropdown } from '../look/settings/setting-dropdown';
import { byId, el } from '../shell/elements';
import { state } from '../shell/state';
import { whenReloaded } from '../shell/storage/reload';
import { I18N } from '../shell/words';
import { reloadLyrics } from './load';
import { getLyricsEase, getLyricsGradientTightness, getLyricsSpeed, isWordMode, KEYS } from './preferences';
import { showSlider } from './show-slider';
import { renderMiniLyrics } from './view/mini';
import { renderLyricsView } from './view/view';
import { fetchAndUpgradeWords } from './word-times';

/** How long a line takes to light up at normal speed. */
const LIGHTING_S = 0.45;

export function setUpLyricsSettings(): void {
  wireSettingDropdown({ name: 'lyrics-source', key: KEYS.source, fallback: 'lrclib', onPick: reloadLyrics });
  wireSettingDropdown({ name: 'word-source', key: KEYS.wordSource, fallback: 'auto', onPick: reloadLyrics });
  wireSettingDropdown({ name: 'lyrics-ease', key: KEYS.ease, fallback: 'inout', onPick: applyLyricsMotion });
  wireSettingDropdown({
    name: 'lyrics-wordstyle',
    key: KEYS.wordStyle,
    fallback: 'gradient',
    onPick: renderLyricsView,
  });
  storeSlider('lyrics-speed', [KEYS.speed], (tenths) => tenths / 10);
  storeSlider('lyrics-tightness', [KEYS.tightness, KEYS.olderTightness], (percent) => percent);
  whenReloaded(Object.values(KEYS), applyLyricsMotion);
  applyLyricsMotion();

  el.btnLyricsMode?.addEventListener('click', () => setMode(state.lyricsMode === 'word' ? 'line' : 'word'));
  // The switch's own listener is older, and has stored it by now.
  const wordsSwitch = document.querySelector('[data-adv="karaoke_words"]');
  wordsSwitch?.addEventListener('click', () => setMode(state.lyricsMode));
}

/** Word mode is refused while its switch is off. */
function setMode(wanted: typeof state.lyricsMode): void {
  const before = state.lyricsMode;
  state.lyricsMode = wanted;
  if (!isWordMode()) state.lyricsMode = 'line';
  if (state.lyricsMode === before) return;
  I18N.text(el.btnLyricsMode, isWordMode() ? 'Word' : 'Line');
  renderLyricsView();
  renderMiniLyrics();
  void fetchAndUpgradeWords();
}

function applyLyricsMotion(): void {
  const speed = getLyricsSpeed();
  const tightness = getLyricsGradientTightness();
  const { style } = document.documentElement;
  style.setProperty('--lyric-ease', getLyricsEase().css);
  style.setProperty('--lyric-duration', `${(LIGHTING_S / speed).toFixed(2)}s`);
  style.setProperty('--lyric-fw', `${tightness}%`);
  showSlider('slider-lyrics-speed', 'val-lyrics-speed', Math.round(speed * 10), `${speed.toFixed(1)}x`);
  showSlider('slider-lyrics-tightness', 'val-lyrics-tightness', tightness, `${tightness}%`);
}

function storeSlider(name: string, keys: string[], toStored: (value: number) => number): void {
  byId(`slider-${name}`)?.addEventListener('input', ({ target }) => {
    if (!(target instanceof HTMLInputElement)) return;
    for (const key of keys) localStorage.setItem(key, String(toStored(target.valueAsNumber)));
    applyLyricsMotion();
  });
}
