/** How the listener wants lyrics found and shown. Read at each use, since another device may change it. */

import type { Value } from '../../shared/storage/settings';
import { state } from '../shell/state';
import { get } from '../shell/storage/settings';

/** One curve twice: for the style sheet's transitions, and for scrolling. */
interface Easing {
  css: string;
  at(t: number): number;
}

const IN_OUT: Easing = {
  css: 'cubic-bezier(0.65, 0, 0.35, 1)',
  at: (t) => (t < 0.5 ? 4 * t ** 3 : 1 - (2 - 2 * t) ** 3 / 2),
};

const LYRIC_EASINGS: Record<Value<'lyricsEase'>, Easing> = {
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
};

export function getLyricsEase(): Easing {
  return LYRIC_EASINGS[get('lyricsEase')];
}

/** 1 is the usual speed. */
export function getLyricsSpeed(): number {
  return get('lyricsSpeed') / 10;
}

export function isWordMode(): boolean {
  return state.lyricsMode === 'word' && get('karaokeWords');
}

export function isGradientMode(): boolean {
  return isWordMode() && get('wordStyle') === 'gradient';
}
