import { safeRecord } from '../../page/shell/base';
import { FILM_SETTINGS, type FilmPrefs } from '../../shared/film';

/** Backups take the keys that begin like this. */
const KEY = 'plovik_film_prefs';

/** Only those that somebody chose: the others are left to the website. */
export function readFilmSettings(): FilmPrefs {
  return settingsIn(safeRecord(KEY));
}

export function changeFilmSettings(changes: FilmPrefs): void {
  localStorage.setItem(KEY, JSON.stringify({ ...readFilmSettings(), ...settingsIn(changes) }));
}

function settingsIn(prefs: FilmPrefs): FilmPrefs {
  const known = FILM_SETTINGS.filter(({ key, choices }) =>
    choices ? choices.some(([value]) => value === prefs[key]) : typeof prefs[key] === 'boolean',
  );
  return Object.fromEntries(known.map(({ key }) => [key, prefs[key]]));
}
