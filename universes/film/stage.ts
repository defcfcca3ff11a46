/** What the music page shows under the film website: a calm ground, a word when it fails, its still under a dialog. */

import { openDialogs } from '../../page/shell/dialogs';
import { icon } from '../../page/shell/icons';
import { make } from '../../page/shell/widgets/make';
import type { FilmState } from '../../shared/film';
import { signInCode } from '../universes';
import { endSettingsOnly } from './settings-only';

let stage: HTMLElement | undefined;
let hasFailed = false;
let isCovered = false;
let dialogs: MutationObserver | undefined;

export function showStage({ open, settings, loading, failed }: FilmState): void {
  if (!settings) endSettingsOnly();
  const isShown = open && !settings;
  document.body.classList.toggle('film-on', isShown);
  if (!isShown) {
    removeStage();
    return;
  }
  const isDrawn = stage && failed === hasFailed;
  hasFailed = failed;
  stage ??= makeStage();
  // Unseen under the website, the spinner would still cost.
  stage.classList.toggle('settled', !loading);
  if (isDrawn) return;
  stage.replaceChildren(failed ? failureLine() : make('span', 'spinner'));
  stage.querySelector('button')?.focus();
}

function makeStage(): HTMLElement {
  const made = make('div', 'film-stage');
  made.dataset.noI18n = '';
  made.lang = 'fr';
  document.body.append(made);
  // Whatever opens a dialog meanwhile would open it unseen.
  dialogs = new MutationObserver(() => void coverFilm(openDialogs().length > 0));
  dialogs.observe(document.body, { subtree: true, childList: true, attributeFilter: ['class'] });
  return made;
}

function removeStage(): void {
  dialogs?.disconnect();
  stage?.remove();
  stage = undefined;
  isCovered = false;
}

/** Puts a still in the website's place, so that something of this page can lie over it. */
async function coverFilm(covers: boolean): Promise<void> {
  if (covers === isCovered) return;
  isCovered = covers;
  const still = await window.hostAPI?.selvoFilmCover(covers);
  stage?.querySelector('img')?.remove();
  if (still && isCovered) stage?.append(Object.assign(make('img', 'film-still'), { src: still, alt: '' }));
}

function failureLine(): HTMLElement {
  const button = make('button', 'btn-pill-primary', 'Réessayer');
  button.addEventListener('click', () => void tryAgain());
  const line = make(
    'div',
    'film-failure',
    icon('offline'),
    make('p', '', 'Le site ne répond pas. Vérifie ta connexion, puis réessaie.'),
    button,
  );
  line.role = 'alert';
  return line;
}

/** The first try may have had no code, or one that has run out since. */
async function tryAgain(): Promise<void> {
  const code = await signInCode();
  if (code) window.hostAPI?.selvoFilmSignIn(code);
  else window.hostAPI?.selvoFilm('reload');
}
