/** The Encore story: one layer over the whole window, whose slides move on by themselves. */

import type { Period } from '../../../../shared/listens/figures';
import { trapModalTab } from '../../../shell/dialogs';
import { on } from '../../../shell/events';
import { icon } from '../../../shell/icons';
import { make } from '../../../shell/widgets/make';
import { T } from '../../../shell/words';
import { playRanked } from '../ranked-songs';
import { stats } from '../statistics';
import { countUp, fitTitle } from './lettering';
import { shareEncore } from './share';
import { buildSlides } from './slides';

const SLIDE_MS = 6500;
const FADE_MS = 300;
const SONGS_PLAYED = 25;
/** A click in this part of the window, from the left, goes back. */
const BACK_ZONE = 0.3;

export function openStory(period: Period): void {
  if (!document.querySelector('.encore')) new Story(period).open();
}

class Story {
  /** The page's own keys rest while an element of the class "encore" is there. */
  readonly #layer = make('div', 'encore encore-layer');
  readonly #opener = document.activeElement;
  readonly #listeners = new AbortController();
  #period: Period;
  #slides: HTMLElement[] = [];
  #segments: HTMLElement[] = [];
  #index = 0;
  #timer = 0;
  #endCount: (() => void) | undefined;

  constructor(period: Period) {
    this.#period = period;
  }

  open(): void {
    const layer = this.#layer;
    const { signal } = this.#listeners;
    Object.assign(layer, { role: 'dialog', ariaModal: 'true', ariaLabel: 'SELVO Encore', tabIndex: -1 });
    layer.dataset.noI18n = '';
    layer.style.setProperty('--slide-ms', `${SLIDE_MS}ms`);
    layer.addEventListener('click', (event) => this.#click(event), { signal });
    layer.addEventListener('keydown', trapModalTab, { signal });
    window.addEventListener('keydown', (event) => this.#key(event), { capture: true, signal });
    window.addEventListener('resize', () => this.#fitTitles(), { signal });
    const stopTranslating = on('plovik:i18n', () => this.#render(this.#index));
    signal.addEventListener('abort', stopTranslating);

    document.body.append(layer);
    this.#render(0);
    layer.focus({ preventScroll: true });
  }

  #close(): void {
    this.#rest();
    this.#listeners.abort();
    this.#layer.classList.remove('encore');
    this.#layer.inert = true;
    setTimeout(() => this.#layer.remove(), FADE_MS);
    // The home's card is drawn anew with every play, and its button with it.
    const opener = this.#opener?.isConnected ? this.#opener : document.getElementById(this.#opener?.id ?? '');
    if (opener instanceof HTMLElement) opener.focus({ preventScroll: true });
  }

  #render(index: number): void {
    const figures = stats(this.#period);
    this.#slides = buildSlides(figures, {
      choose: (period) => {
        this.#period = period;
        this.#render(0);
        this.#layer.querySelector<HTMLElement>('.encore-periods .active')?.focus();
      },
      start: () => this.#show(1),
      play: () => {
        playRanked(figures.songs.slice(0, SONGS_PLAYED), 0);
        this.#close();
      },
      share: () => void shareEncore(figures),
    });
    this.#segments = this.#slides.map(() => make('i'));
    const close = make('button', 'btn-icon-pill encore-close', icon('close'));
    close.title = T('Close');
    close.ariaLabel = T('Close');
    close.addEventListener('click', () => this.#close());
    const slides = make('div', 'encore-slides', ...this.#slides);
    slides.ariaLive = 'polite';
    this.#layer.replaceChildren(slides, make('div', 'encore-progress', ...this.#segments), close);
    this.#fitTitles();
    this.#show(index);
  }

  #fitTitles(): void {
    for (const title of this.#layer.querySelectorAll<HTMLElement>('.encore-fitted')) fitTitle(title);
  }

  #show(wanted: number): void {
    const last = this.#slides.length - 1;
    const index = Math.max(0, Math.min(last, wanted));
    const slide = this.#slides[index];
    const waits = index === 0 || index === last;
    this.#rest();
    this.#index = index;
    for (const [at, other] of this.#slides.entries()) {
      other.classList.toggle('active', at === index);
      other.inert = at !== index;
    }
    for (const [at, segment] of this.#segments.entries()) {
      segment.className = at < index ? 'done' : at === index ? 'current' : '';
    }
    // The focus must not fall out of the story with a button that has gone.
    if (!slide?.contains(document.activeElement) && !document.activeElement?.matches('.encore-close')) {
      this.#layer.focus({ preventScroll: true });
    }
    const number = slide?.querySelector<HTMLElement>('.encore-count');
    this.#endCount = number ? countUp(number) : undefined;
    if (!waits) this.#timer = window.setTimeout(() => this.#show(index + 1), SLIDE_MS);
  }

  #rest(): void {
    clearTimeout(this.#timer);
    this.#endCount?.();
  }

  #click({ target, clientX }: MouseEvent): void {
    if (this.#index === 0 || (target instanceof Element && target.closest('button'))) return;
    this.#show(this.#index + (clientX < innerWidth * BACK_ZONE ? -1 : 1));
  }

  #key(event: KeyboardEvent): void {
    const isPress = (event.key === 'Enter' || event.key === ' ') && event.target === this.#layer;
    if (event.key === 'Escape') this.#close();
    else if (event.key === 'ArrowLeft') this.#show(this.#index - 1);
    else if (event.key === 'ArrowRight' || isPress) this.#show(this.#index + 1);
    else return;
    event.preventDefault();
    event.stopImmediatePropagation();
  }
}
