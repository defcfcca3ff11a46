/** How the listener wants lyrics found and shown. Read at each use, since another device may change it. */

import type { LyricsSource } from '../../shared/api';
import { getAdv } from '../shell/base';
import { state } from '../shell/state';

export const KEYS = {
  source: 'plovik_lyrics_source',
  wordSource: 'plovik_word_source',
  ease: 'plovik_lyrics_ease',
  speed: 'plovik_lyrics_speed',
  wordStyle: 'plovik_lyrics_word_style',
  tightness: 'plovik_lyrics_gradient_tightness',
  olderTightness: 'plovik_gradient_tight',
} as const;

/** One curve twice: for the style sheet's transitions, and for scrolling. */
interface Easing {
  css: string;
  at(t: number): number;
}

const IN_OUT: Easing = {
  css: 'cubic-bezier(0.65, 0, 0.35, 1)',
  at: (t) => (t < 0.5 ? 4 * t ** 3 : 1 - (2 - 2 * t) ** 3 / 2),
};

const LYRIC_EASINGS = new Map<string | null, Easing>(
  Object.entries<Easing>({
    inout: IN_OUT,
    quad: {
      css: 'cubic-bezier(0.45, 0, 0.55, 1)',
      at: (t) => (t < 0.5 ? 2 * t ** 2 : 1 - (2 - 2 * t) ** 2 / 2),
    },
    sine: { css: 'cubic-bezier(0.37, 0, 0.63, 1)', at: (t) => (1 - Math.cos(Math.PI * t)) / 2 },
    out: { css: 'cubic-bezier(0.22, 1, 0.36, 1)', at: (t) => 1 - (1 - t) ** 4 },
    outsine: { css: 'cubic-bezier(0.39, 0.575, 0.565, 1)', at: (t) => Math.sin((Math.PI * t) / 2) },
    expo: { css: 'cubic-bezier(0.16, 1, 0.3, 1)', at: (t) => (t === 1 ? 1 : 1 - 2 ** (-10 * t)) },
    linear: { css: 'linear', at: (t) => t },
  }),
);

export function lyricsSourcePref(): LyricsSource {
  return localStorage.getItem(KEYS.source) === 'genius' ? 'genius' : 'lrclib';
}

export function getLyricsEase(): Easing {
  return LYRIC_EASINGS.get(localStorage.getItem(KEYS.ease)) ?? IN_OUT;
}

export function getLyricsSpeed(): number {
  const speed = Number(localStorage.getItem(KEYS.speed));
  return speed >= 0.5 && speed <= 2.5 ? speed : 1;
}

/** The width of the sweep's soft edge, in percent of the line. */
export function getLyricsGradientTightness(): number {
  const stored = localStorage.getItem(KEYS.tightness) ?? localStorage.getItem(KEYS.olderTightness);
  const percent = Number.parseInt(stored ?? '', 10);
  return percent >= 0 && percent <= 40 ? percent : 2;
}

export function isWordMode(): boolean {
  return state.lyricsMode === 'word' && getAdv('karaoke_words');
}

export function isGradientMode(): boolean {
  return isWordMode() && localStorage.getItem(KEYS.wordStyle) !== 'words';
}
